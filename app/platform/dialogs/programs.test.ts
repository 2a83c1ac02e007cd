/*
 * Checks, without starting any program, what the dialog programs are called with and how their
 * answers are read. Shared sample options go into their methods, and the tests compare the
 * arguments or feed made-up output to `answer`. The script for macOS is also executed, in a
 * separate node:vm context with a fake application object.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { runInNewContext } from 'node:vm';
import type { Call } from './dialog-program';
import type { MessageBoxOptions } from './dialogs';
import { kdialog } from './kdialog';
import { osascript } from './osascript';
import { zenity } from './zenity';

/**
 * Holds what a shell, HTML, a label or a script could trip over: quotes, `$(x)`, a tag, an
 * ampersand, an underscore and a letter beyond ASCII. The doubled backslash makes a backslash and
 * an n, not a line break.
 */
const name = `"; $(x) 'y' <b>& _é\\n`;
const filters = [{ name: 'Tavolen Show', extensions: ['tavl', 'mvane'] }];
const start = { folder: '/shows', name };
const box: MessageBoxOptions = {
  kind: 'warning',
  title: 'Close Project',
  message: `Close ${name}?`,
  buttons: ['Cancel', 'Close'],
  defaultId: 0,
  cancelId: 0,
};

test('the programs of Linux get names as arguments of their own', () => {
  // The name is expected unchanged everywhere but in kdialog's text, where `<` and `&` become
  // entities and the backslash is doubled.
  const cases: [call: Call<unknown>, args: string[]][] = [
    [
      zenity.open({ title: name, choose: 'files', filters }, { folder: '/shows', name: '' }),
      [
        '--file-selection',
        `--title=${name}`,
        '--multiple',
        '--separator=\n',
        '--filename=/shows/',
        '--file-filter=Tavolen Show | *.[tT][aA][vV][lL] *.[mM][vV][aA][nN][eE]',
      ],
    ],
    [
      zenity.box(box),
      [
        '--question',
        '--cancel-label=Cancel',
        '--default-cancel',
        '--ok-label=Close',
        '--title=Close Project',
        '--no-markup',
        `--text=Close ${name}?`,
      ],
    ],
    [
      kdialog.save({ title: name, filters }, start),
      ['--title', name, '--getsavefilename', `/shows/${name}`, 'Tavolen Show (*.tavl *.mvane)'],
    ],
    [
      kdialog.box(box),
      [
        '--title',
        'Close Project',
        '--warningyesno',
        `<qt>Close "; $(x) 'y' &lt;b>&amp; _é\\\\n?</qt>`,
        '--yes-label',
        'Cancel',
        '--no-label',
        'Close',
      ],
    ],
  ];
  for (const [call, args] of cases) assert.deepEqual(call.args, args);
});

test('what the programs print and how they end is read as the answer', () => {
  const open = { title: '', filters };
  // Sets defaultId apart from cancelId, so that mixing up the two would show: code 0 has to answer
  // 1, and an unexpected 2 falls back to 0.
  const other = { ...box, defaultId: 1 } as const;
  // For `files` each line is a path, while for `file` only the final line break goes, so `/a\nb`
  // stays one path. For the same box, code 0 answers 1 with zenity but 0 with kdialog, whose "yes"
  // is the default button.
  const cases: [call: Call<unknown>, output: string, exitCode: number, answer: unknown][] = [
    [zenity.open({ ...open, choose: 'files' }, start), '/a b\n/c\n', 0, ['/a b', '/c']],
    [zenity.open({ ...open, choose: 'file' }, start), '/a\nb\n', 0, ['/a\nb']],
    [zenity.open({ ...open, choose: 'file' }, start), '', 1, null],
    [zenity.save(open, start), '/a\n', 0, '/a'],
    [zenity.box(box), '', 0, 1],
    [zenity.box(box), '', 1, 0],
    [kdialog.box(box), '', 0, 0],
    [kdialog.box(box), '', 1, 1],
    [kdialog.box(other), '', 0, 1],
    [kdialog.box(other), '', 2, 0],
    [osascript.save(open, start), '["/a"]\n', 0, '/a'],
    [osascript.save(open, start), 'null\n', 0, null],
    [osascript.box(box), '"Close"\n', 0, 1],
    [osascript.box(box), 'null\n', 0, 0],
  ];
  for (const [call, output, exitCode, answer] of cases) {
    assert.deepEqual(call.answer(output, exitCode), answer, `${call.program} ${output}`);
  }
});

test('the script of macOS stays the same whatever the show is called', () => {
  const calls = [name, 'plain'].map((message) => osascript.box({ ...box, message }));
  const scripts = calls.map(({ args }) => args.filter((arg) => !arg.startsWith('{"')));
  assert.deepEqual(scripts[0], scripts[1]);
});

test('the script of macOS shows the dialog that it is told', () => {
  const dismissed = Object.assign(new Error('User canceled.'), { errorNumber: -128 });
  const calls: unknown[] = [];
  const app = {
    activate() {},
    // Answers `Close` only if the message has come through unaltered; that label is then found at
    // index 1.
    displayDialog: (text: string) => ({ buttonReturned: text === name ? 'Close' : '' }),
    chooseFileName(options: unknown) {
      calls.push(options);
      return '/shows/a.tavl';
    },
    chooseFolder() {
      throw dismissed;
    },
  };
  const run = <Answer>({ args, answer }: Call<Answer>) => {
    const [, , , script, given] = args;
    // Path is replaced by String, so the folder stays a plain text that can be compared below.
    const system = { Application: { currentApplication: () => app }, Path: String, given };
    return answer(runInNewContext(`${script}; run([given])`, system), 0);
  };
  assert.equal(run(osascript.box({ ...box, message: name })), 1);
  assert.equal(run(osascript.save({ title: 'Save' }, start)), '/shows/a.tavl');
  // Compared as text, since the options were made in the other context and have its Object
  // prototype, which the strict deepEqual would not accept.
  assert.equal(
    JSON.stringify(calls),
    JSON.stringify([{ withPrompt: 'Save', defaultLocation: '/shows', defaultName: name }]),
  );
  assert.equal(run(osascript.open({ title: '', choose: 'folder' }, start)), null);
});
