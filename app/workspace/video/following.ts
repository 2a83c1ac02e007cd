import type { Needs } from '../services';
import type { Picture } from './picture';

/** After so long a picture that was moved or resumed plays again, or stands where it was paused. */
const SOON_MS = [100, 300, 1000];
const REGULARLY_MS = 5000;

interface Following {
  /** Tells a picture where its sound is. */
  tell(picture: Picture): Promise<void>;
  /** Tells a picture soon after each start, pause and jump, which part the two, and regularly. */
  follow(picture: Picture): void;
}

/**
 * Picture and native voice go by two clocks. A silent picture goes by its cue's own clock, and so
 * stays with the sounds that it was started with. So does a film that plays its own sound beside a
 * song.
 */
export function createFollowing(
  services: Needs<'bridge' | 'clock' | 'playback' | 'transport'>,
): Following {
  const { bridge, clock } = services;

  async function tell(picture: Picture): Promise<void> {
    const { active, id, sound } = picture;
    const asked = clock.now();
    const seconds =
      sound === 'native'
        ? await services.transport.getSeconds(active)
        : picture.getSecondsAt(services.playback.getMediaSeconds(active));
    if (seconds === null) return;
    // The answer was given in the middle between question and reply, as far as anybody can tell.
    const at = clock.date().getTime() - (clock.now() - asked) / 2;
    bridge.commandVideoOutput({ command: 'follow', ids: [id], seconds, at });
  }

  function follow(picture: Picture): void {
    picture.endFollowing();
    // A picture that still loads is brought to its place once it is ready.
    if (picture.goesByItself || !picture.isReady) return;
    const ends = SOON_MS.map((ms) => clock.after(ms, () => tell(picture)));
    ends.push(clock.every(REGULARLY_MS, () => tell(picture)));
    picture.endFollowing = () => {
      for (const end of ends) end();
    };
  }

  return { tell, follow };
}
