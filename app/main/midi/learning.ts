import type { PageLoad, ReplyOf } from '../../bridge/operations';
import type { MidiMessage } from '../../bridge/requests/midi';
import type { Clock } from '../../morvane-core/clock';
import { createPressReader } from '../../morvane-core/control/midi-press';
import { controlKeyOf, readControl } from '../../morvane-core/control/read-control';

type Learnt = ReplyOf<'midiLearnControl'>;

/**
 * A fader sends many messages on its way, and a pedal goes on when the foot is lifted. The first one
 * was learnt. Until it has rested so long and is pressed anew, nobody hears them.
 */
const REST_MS = 250;

/**
 * Pages learn controls: the next note or controller of an input goes to the page that asked for it,
 * and to no other part of the application. The pad may be GO while a show runs.
 */
export function createMidiLearning(clock: Pick<Clock, 'now'>) {
  const learners = new Map<PageLoad, { deviceId: string; answer(learnt: Learnt): void }>();
  const readPress = createPressReader(clock);
  let moving: { control: string; at: number } | null = null;

  function end(page: PageLoad): void {
    learners.get(page)?.answer({ ok: true, skipped: true });
    learners.delete(page);
  }

  return {
    /** Ends what the page learnt before. */
    learn(page: PageLoad, deviceId: string): Promise<Learnt> {
      end(page);
      return new Promise((answer) => learners.set(page, { deviceId, answer }));
    },

    end,

    /** Whether the message belongs to what is learnt. Each message is offered here first. */
    takes(message: MidiMessage): boolean {
      const isPress = readPress(message) !== undefined;
      const heard = readControl(message);
      // Whoever follows the control has to know that it is back at 0.
      if (!heard || heard.value === 0) return false;
      const control = controlKeyOf(heard);
      const at = clock.now();
      const isMoving = moving?.control === control && (at - moving.at < REST_MS || !isPress);
      const learner = [...learners].find(([, { deviceId }]) => deviceId === message.deviceId);
      if (!isMoving && !learner) {
        // Pressed anew, it is everybody's again.
        if (moving?.control === control) moving = null;
        return false;
      }
      moving = { control, at };
      if (learner) {
        const [page, { answer }] = learner;
        learners.delete(page);
        answer({ ok: true, message });
      }
      return true;
    },
  };
}
