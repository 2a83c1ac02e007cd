import type { VideoCommand, VideoPlay } from '../../bridge/requests/video';
import type { Clock } from '../../morvane-core/clock';
import { findElement } from '../../page/find-element';
import { zonesToShow } from '../composition/composition';
import { createPicture, type Picture } from './picture';

interface Playing {
  picture: Picture;
  /**
   * The picture has some rectangular zones for itself, and leaves the others to pictures of other
   * cues.
   */
  isPartial: boolean;
  /** `over`: its cue has ended, and its last picture stays for the film that follows. */
  state: 'waits' | 'plays' | 'over';
}

/** By then a film that follows by itself has come to its output. */
const FOLLOW_MS = 500;

/**
 * All pictures of this output. A new one waits unseen, and what is there plays on, until it has
 * something to show. Then it takes the place of all that came before it. One that fails takes none.
 */
export function createPictures(clock: Clock) {
  /** In the order in which they came. */
  const pictures = new Map<string, Playing>();
  const place = findElement('pictures');

  function end(id: string): void {
    pictures.get(id)?.picture.end();
    pictures.delete(id);
  }

  function appear(id: string, isSeen: boolean): void {
    const playing = pictures.get(id);
    if (!playing) return;
    playing.state = 'plays';
    if (isSeen) takePlace(id, playing);
    else clear();
  }

  function takePlace(id: string, { isPartial }: Playing): void {
    const ids = [...pictures.keys()];
    for (const earlier of ids.slice(0, ids.indexOf(id))) {
      const other = pictures.get(earlier);
      if (!other || (isPartial && other.isPartial && other.state !== 'over')) continue;
      other.picture.tellReplaced(id);
      end(earlier);
    }
  }

  function stop(id: string, isFollowed: boolean): void {
    const playing = pictures.get(id);
    if (playing?.state === 'plays' && isFollowed) {
      playing.state = 'over';
      playing.picture.obey({ command: 'pause', ids: [id] });
      clock.after(FOLLOW_MS, clear);
    } else {
      end(id);
      // Where no engine can play its sound, the same film comes once more, with its own.
      if (playing?.state === 'waits') clock.after(FOLLOW_MS, clear);
    }
  }

  /** Ends what is over, unless a film still comes that is to take its place. */
  function clear(): void {
    const all = [...pictures];
    if (all.some(([, { state }]) => state === 'waits')) return;
    for (const [id, { state }] of all) if (state === 'over') end(id);
  }

  return {
    play(message: VideoPlay): void {
      const { id } = message;
      const shown = zonesToShow(message);
      const isPartial = shown.zones.length > 0 && !shown.isMasked;
      const root = document.createElement('div');
      place.append(root);
      const picture = createPicture(clock, message, shown, root, (isSeen) => appear(id, isSeen));
      pictures.set(id, { picture, isPartial, state: 'waits' });
    },

    /** Has all pictures that the command names follow it in the same moment. */
    command(command: VideoCommand): void {
      for (const id of command.ids) {
        if (command.command === 'stop') stop(id, command.isFollowed);
        else pictures.get(id)?.picture.obey(command);
      }
    },
  };
}
