/** Shows one dialog of Windows: the question stands in the standard input, the answer in the output. */
import { text } from 'node:stream/consumers';
import { joinObjects } from '../../../win32/objects';
import { chooseFiles, chooseNewFile } from './file-dialog';
import type { Question, Reply } from './index';
import { createOwner } from './owner';
import { showBox } from './task-dialog';

function reply(question: Question): Reply {
  try {
    joinObjects('alone');
    const owner = createOwner();
    switch (question.show) {
      case 'open':
        return { answer: chooseFiles(question.options, question.start, owner) };
      case 'save':
        return { answer: chooseNewFile(question.options, question.start, owner) };
      case 'box':
        return { answer: showBox(question.options, owner) };
    }
  } catch (error) {
    return { error: String(error) };
  }
}

const question: Question = JSON.parse(await text(process.stdin));
process.stdout.write(JSON.stringify(reply(question)), () => {
  // File dialogs load other companies' extensions of the Explorer, which may hang when asked to end.
  process.kill(process.pid, 'SIGKILL');
});
