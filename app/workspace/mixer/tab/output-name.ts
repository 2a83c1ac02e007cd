import { openText } from '../../../page/text-field';
import type { Needs } from '../../services';
import type { Outputs } from './outputs';

/** Lets the operator write another name of an output, by a double click or F2. Returns what draws it. */
export function bindOutputName(
  { editInProgress }: Needs<'editInProgress'>,
  label: HTMLElement,
  outputs: Outputs,
  output: number,
): () => void {
  const draw = editInProgress.write(label, {
    show: () => outputs.nameOf(output),
    store: (name, [cue]) => outputs.rename(output, name, cue),
  });
  label.addEventListener('dblclick', () => openText(label));
  label.addEventListener('keydown', ({ key }) => {
    if (key === 'F2') openText(label);
  });
  return () => {
    draw();
    const name = outputs.nameOf(output);
    // A long name is cut off.
    const title = name.length > 6 ? name : '';
    if (label.title !== title) label.title = title;
  };
}
