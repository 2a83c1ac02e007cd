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
}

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

  function takePlace(id: string, isPartial: boolean): void {
    const ids = [...pictures.keys()];
    for (const earlier of ids.slice(0, ids.indexOf(id))) {
      const other = pictures.get(earlier);
      if (!other || (isPartial && other.isPartial)) continue;
      other.picture.tellReplaced(id);
      end(earlier);
    }
  }

  return {
    play(message: VideoPlay): void {
      const { id } = message;
      const shown = zonesToShow(message);
      const isPartial = shown.zones.length > 0 && !shown.isMasked;
      const root = document.createElement('div');
      place.append(root);
      const picture = createPicture(clock, message, shown, root, () => takePlace(id, isPartial));
      pictures.set(id, { picture, isPartial });
    },

    /** Has all pictures that the command names follow it in the same moment. */
    command(command: VideoCommand): void {
      for (const id of command.ids) {
        if (command.command === 'stop') end(id);
        else pictures.get(id)?.picture.obey(command);
      }
    },
  };
}
