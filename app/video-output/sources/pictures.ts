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

/** All pictures of this output. */
export function createPictures(clock: Clock) {
  const pictures = new Map<string, Playing>();
  const place = findElement('pictures');

  function end(id: string): void {
    pictures.get(id)?.picture.end();
    pictures.delete(id);
  }

  return {
    play(message: VideoPlay): void {
      const shown = zonesToShow(message);
      const isPartial = shown.zones.length > 0 && !shown.isMasked;
      end(message.id);
      for (const [id, other] of pictures) {
        if (isPartial && other.isPartial) continue;
        other.picture.tellReplaced();
        end(id);
      }
      const root = document.createElement('div');
      place.append(root);
      const picture = createPicture(clock, message, shown, root);
      pictures.set(message.id, { picture, isPartial });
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
