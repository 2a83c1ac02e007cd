import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { startTavolen } from '../support/app';
import { makeMedia } from '../support/media';
import { startScreen } from '../support/screen';
import { windowSystem } from '../support/systems';
import { temporaryFolder } from '../support/temporary-folder';
import { until } from '../support/until';

/**
 * A test driver makes the browser take each page for a visible one, and play what it would hold back
 * otherwise. So here nothing is connected to it: there are keys, and the picture on the screen.
 */
test('a film covers the screen after GO, but no question', windowSystem, async () => {
  const film = await makeMedia({ type: 'mp4', seconds: 60, picture: '#ff0000' });
  const cues = [{ id: 'film', number: '1', name: 'Film', type: 'Video', file: film }];
  const show = path.join(temporaryFolder(), 'film.tavl');
  writeFileSync(show, JSON.stringify({ cues, cuelists: [{ id: 'main', name: 'Main', cues }] }));

  const screen = await startScreen();
  const app = await startTavolen({ args: [show], screen });
  const isRed = () => {
    const [red = 0, green = 0] = screen.colorAt({ x: 960, y: 540 });
    return red > 200 && green < 30;
  };
  try {
    let pause = 500;
    await until('the film on the screen', async () => {
      // Before the show is there, GO has nothing to start. Before each further one, a slow machine gets
      // more time to show the film.
      await screen.press('space');
      await wait(pause);
      pause *= 2;
      return isRed();
    });
    await screen.press('Escape');
    await until('the question in front of the film', () => !isRed());
    await screen.press('Escape');
    await until('the film in front again', isRed);
  } finally {
    await app.close();
    await screen.end();
  }
});
