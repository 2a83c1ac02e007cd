import { Readable } from 'node:stream';
import { errorText } from '../../morvane-core/error-text';
import type { FromWorker, ToWorker } from './file-process';
import { fileWork } from './file-work';

/** The process that works with files for the main process, which drives may hold up. */

/** The text of each file that is being written, until nobody wants it any more. */
const texts = new Map<number, Readable>();

const tell = (message: FromWorker) => process.connected && process.send?.(message);

process.on('message', async (message: ToWorker) => {
  const { number } = message;
  if ('piece' in message) return texts.get(number)?.push(message.piece);
  if ('givenUp' in message) return texts.delete(number);

  const pieces = new Readable({ objectMode: true, read() {} });
  texts.set(number, pieces);
  tell({ number, isSign: true });
  try {
    const result = await fileWork[message.work](message.path, {
      pieces,
      giveSign: () => tell({ number, isSign: true }),
      isWanted: () => texts.has(number),
    });
    tell({ number, result });
  } catch (error) {
    tell({ number, error: errorText(error) });
  }
  texts.delete(number);
});
// What was half written goes.
process.on('disconnect', () => process.exit());
tell('ready');
