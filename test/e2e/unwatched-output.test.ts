import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { startTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { processesOf } from '../support/processes';
import { type Screen, startScreen } from '../support/screen';
import { withoutStopQuestion } from '../support/steps';
import { windowSystem } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until, untilEqual } from '../support/until';

/**
 * The application with one cue, a red film, on a screen.
 *
 * A test driver makes the browser take each page for a visible one, and play what it would hold back
 * otherwise. So here nothing is connected to it: there are keys, and the picture on the screen.
 */
async function startWithFilm(screen: Screen, userData?: string) {
  const film = await makeMedia({ type: 'mp4', seconds: 60, picture: '#ff0000' });
  const cues = [{ id: 'film', number: '1', name: 'Film', type: 'Video', file: film }];
  const show = path.join(temporaryFolder(), 'film.tavl');
  writeFileSync(show, JSON.stringify({ cues, cuelists: [{ id: 'main', name: 'Main', cues }] }));

  const app = await startTavolen({ args: [show], screen, userData });
  const isRed = () => {
    const [red = 0, green = 0] = screen.colorAt({ x: 960, y: 540 });
    return red > 200 && green < 30;
  };
  return {
    isRed,
    async go() {
      let pause = 500;
      await until('the film on the screen', async () => {
        // Before the show is there, GO has nothing to start. Before each further one, a slow machine gets
        // more time to show the film.
        await screen.press('space');
        await wait(pause);
        pause *= 2;
        return isRed();
      });
    },
    async end() {
      await app.close();
      await screen.end();
    },
  };
}

test('a film covers the screen after GO, but no question', windowSystem, async () => {
  const screen = await startScreen();
  const { isRed, go, end } = await startWithFilm(screen);
  try {
    await go();
    await screen.press('Escape');
    await until('the question in front of the film', () => !isRed());
    await screen.press('Escape');
    await until('the film in front again', isRed);
  } finally {
    await end();
  }
});

test(
  'a film is seen also when the desktop stands still as GO is pressed',
  windowSystem,
  async () => {
    const screen = await startScreen();
    const manager = await screen.startWindowManager();
    const { isRed, go, end } = await startWithFilm(screen, withoutStopQuestion());
    try {
      await go();
      await screen.press('Escape');
      await until('the end of the film', () => !isRed());
      await untilEqual(screen.focused, 'Tavolen');
      manager.kill('SIGSTOP');
      await screen.press('space');
      // Nothing tells when the film has come behind it all. On a slow machine it comes later, as usual.
      await wait(2000);
      manager.kill('SIGCONT');
      await until('the film on the screen', isRed);
    } finally {
      manager.kill('SIGCONT');
      await end();
    }
  },
);

test(
  'Space is GO also after Escape while the workspace opens, and when it is back from a crash',
  windowSystem,
  async () => {
    const screen = await startScreen();
    await screen.startWindowManager();
    const userData = temporaryFolder();
    const { go, end } = await startWithFilm(screen, userData);
    // The button that loads a crashed page again is the only thing there that is so bright.
    const isCrashed = () => (screen.colorAt({ x: 960, y: 545 })[1] ?? 0) > 80;
    const pressEscape = async () => {
      for (let times = 40; times > 0; times--) await screen.press('Escape');
    };
    try {
      await pressEscape();
      await go();
      for (const { id, command } of processesOf(userData)) {
        if (command.includes('--type=renderer')) process.kill(id, 'SIGKILL');
      }
      await pressEscape();
      await until('what stands in for the page', isCrashed);
      // Nobody clicks there, which would give the page the keyboard.
      await until('the page by itself', () => !isCrashed());
      await go();
    } finally {
      await end();
    }
  },
);
