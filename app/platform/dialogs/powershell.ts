/*
 * Shows dialogs with Windows Forms, in PowerShell scripts put together from a common beginning and
 * one part per kind of dialog. The values reach the script as one line of JSON on its input, never
 * in its text, and the answer comes back as JSON on its output. The property names passed in
 * `given` and those read from `$given` have to agree, so a rename has to be made on both sides.
 */
import { powershell } from '../powershell';
import { type Call, type DialogProgram, textOf } from './dialog-program';
import type { FileFilter } from './dialogs';

export const windowsForms: DialogProgram = {
  open({ title, choose, filters }, { folder, name }) {
    return choose === 'folder'
      ? call(CHOOSE_FOLDER, { title, folder }, readPaths)
      : call(
          OPEN_FILE,
          { title, folder, name, filter: filterOf(filters), multiple: choose === 'files' },
          readPaths,
        );
  },

  // The script prints an array here too, so the first path is taken; a null from readPaths stays
  // null.
  save: ({ title, filters }, { folder, name }) =>
    call(
      SAVE_FILE,
      { title, folder, name, filter: filterOf(filters) },
      (output) => readPaths(output)?.[0] ?? null,
    ),

  box(options) {
    const { kind, title, buttons, defaultId, cancelId } = options;
    const icons = { info: 'Information', question: 'Question', warning: 'Warning', error: 'Error' };
    // The script gives the buttons the results Yes and No by position and looks the dialog's
    // result up in that list, so No answers 1. Closing the window gives Cancel, which isn't in the
    // list, and -1 becomes cancelId. The index is printed as bare digits, which JSON.parse reads
    // as a number.
    return call(
      SHOW_BOX,
      { title, text: textOf(options), icon: icons[kind], buttons, defaultId, cancelId },
      (output) => JSON.parse(output),
    );
  },
};

/**
 * Input and output are plain ASCII, since programs on Windows pass other letters to each other in
 * an alphabet that differs from one machine to the next.
 */
function call<Answer>(
  script: string,
  given: object,
  answer: (output: string) => Answer,
): Call<Answer> {
  const input = JSON.stringify(given).replace(
    /[^ -~]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
  // BEGIN has to come first: it reads `$given` and defines `$owner`, `Write-Answer` and
  // `Show-FileDialog`, which the parts rely on.
  return { ...powershell(BEGIN + script), input, answer };
}

/**
 * An empty array is how the file scripts report a dismissed dialog; the callers expect null for
 * it.
 */
function readPaths(output: string): string[] | null {
  const paths: string[] = JSON.parse(output);
  return paths.length > 0 ? paths : null;
}

/**
 * Labels and patterns alternate between bars: two filters give `A|*.a;*.b|C|*.c`.
 */
function filterOf(filters: readonly FileFilter[] = []): string {
  return filters
    .map(({ name, extensions }) => `${name}|${extensions.map((one) => `*.${one}`).join(';')}`)
    .join('|');
}

/**
 * The scripts are template literals: a backslash meant for PowerShell is doubled, and a backtick,
 * or a dollar sign before a brace, would be read by TypeScript instead. With errors set to stop, a
 * failing step ends the script before it prints, and the empty output then fails in JSON.parse.
 * `-InputObject` keeps an array of one path an array, where a pipe would unroll it.
 */
const BEGIN = `
$ErrorActionPreference = 'Stop'
$given = $input | Select-Object -First 1 | ConvertFrom-Json
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
function Write-Answer($answer) {
  $json = ConvertTo-Json -Compress -InputObject $answer
  [regex]::Replace($json, '[^ -~]', { param($found) '\\u{0:x4}' -f [int][char]$found.Value })
}

# Without an owner on top a dialog could open behind the windows of the application. Without any,
# Windows could hide it: this program is started hidden, and that holds for its first window, too.
$owner = [Windows.Forms.Form]@{
  TopMost = $true; ShowInTaskbar = $false; Opacity = 0; StartPosition = 'CenterScreen'
  FormBorderStyle = 'None'; Size = [Drawing.Size]::new(1, 1)
}

# A dialog in front has the keyboard only when its program has it already. Windows gives it to
# nobody but whoever shares the input of the window that has it.
function Get-Keyboard {
  $system = Add-Type -PassThru -Namespace Tavolen -Name Keyboard -MemberDefinition '
    [DllImport("user32.dll")] public static extern IntPtr GetForegroundWindow();
    [DllImport("user32.dll")]
    public static extern uint GetWindowThreadProcessId(IntPtr window, IntPtr process);
    [DllImport("kernel32.dll")] public static extern uint GetCurrentThreadId();
    [DllImport("user32.dll")]
    public static extern bool AttachThreadInput(uint thread, uint to, bool attach);
    [DllImport("user32.dll")] public static extern bool SetForegroundWindow(IntPtr window);'
  $own = $system::GetCurrentThreadId()
  $front = $system::GetWindowThreadProcessId($system::GetForegroundWindow(), [IntPtr]::Zero)
  # The first time, it stays hidden.
  $owner.Show(); $owner.Hide(); $owner.Show()
  [void]$system::AttachThreadInput($own, $front, $true)
  [void]$system::SetForegroundWindow($owner.Handle)
  [void]$system::AttachThreadInput($own, $front, $false)
}
# Where it can't be had, the operator clicks on the dialog.
try { Get-Keyboard } catch {}

function Show-FileDialog($dialog) {
  $paths = @()
  if ($dialog.ShowDialog($owner) -eq 'OK') { $paths = @($dialog.FileNames) }
  Write-Answer $paths
}
`;

const OPEN_FILE = `
Show-FileDialog ([Windows.Forms.OpenFileDialog]@{
  Title = $given.title; InitialDirectory = $given.folder; FileName = $given.name
  Filter = $given.filter; Multiselect = $given.multiple
})
`;

const SAVE_FILE = `
Show-FileDialog ([Windows.Forms.SaveFileDialog]@{
  Title = $given.title; InitialDirectory = $given.folder; FileName = $given.name
  Filter = $given.filter
})
`;

/**
 * This dialog offers SelectedPath instead of FileNames, so it can't go through Show-FileDialog;
 * the array around the path gives the answer the same form.
 */
const CHOOSE_FOLDER = `
$dialog = [Windows.Forms.FolderBrowserDialog]@{
  Description = $given.title; SelectedPath = $given.folder
}
$paths = @()
if ($dialog.ShowDialog($owner) -eq 'OK') { $paths = @($dialog.SelectedPath) }
Write-Answer $paths
`;

/** A box of our own, since the labels of the system's message box can't be chosen. */
const SHOW_BOX = `
$form = [Windows.Forms.Form]@{
  Text = $given.title; TopMost = $true; StartPosition = 'CenterScreen'; Padding = 12
  FormBorderStyle = 'FixedDialog'; MaximizeBox = $false; MinimizeBox = $false
  AutoSize = $true; AutoSizeMode = 'GrowAndShrink'
}
$rows = [Windows.Forms.FlowLayoutPanel]@{ FlowDirection = 'TopDown'; AutoSize = $true }
$row = [Windows.Forms.FlowLayoutPanel]@{ AutoSize = $true; WrapContents = $false }
$row.Controls.Add([Windows.Forms.PictureBox]@{
  Image = [Drawing.SystemIcons]::($given.icon).ToBitmap(); SizeMode = 'AutoSize'
})
$row.Controls.Add([Windows.Forms.Label]@{
  Text = $given.text; UseMnemonic = $false; AutoSize = $true
  MaximumSize = [Drawing.Size]::new(480, 0)
})
$rows.Controls.Add($row)
$line = [Windows.Forms.FlowLayoutPanel]@{ AutoSize = $true; Anchor = 'Right' }
$answers = 'Yes', 'No'
$buttons = @(foreach ($text in $given.buttons) {
  [Windows.Forms.Button]@{ Text = $text; UseMnemonic = $false; AutoSize = $true }
})
for ($i = 0; $i -lt $buttons.Count; $i++) {
  $buttons[$i].DialogResult = $answers[$i]
  $line.Controls.Add($buttons[$i])
}
$rows.Controls.Add($line)
$form.Controls.Add($rows)
$form.AcceptButton = $buttons[$given.defaultId]
$form.CancelButton = $buttons[$given.cancelId]
$form.ActiveControl = $buttons[$given.defaultId]
$answer = $answers.IndexOf([string]$form.ShowDialog($owner))
if ($answer -lt 0) { $answer = $given.cancelId }
$answer
`;
