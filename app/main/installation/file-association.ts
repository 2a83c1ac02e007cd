/** Which program opens show files, as the current user's part of the Windows registry has it. */

const CLASSES = 'HKCU\\Software\\Classes';
const SHOW = 'Tavolen.Show';
const LEGACY_SHOW = 'Morvane.Project';

/** What `reg` is called with to have the executable open show files, in order. */
export function associationWrites(executable: string): string[][] {
  const programOf = (id: string, name: string) => [
    [id, name],
    [`${id}\\DefaultIcon`, `${executable},0`],
    [`${id}\\shell\\open\\command`, `"${executable}" "%1"`],
  ];
  return [
    ...programOf(SHOW, 'Tavolen Show'),
    ['.tavl', SHOW],
    ...programOf(LEGACY_SHOW, 'Tavolen-compatible Legacy Show'),
    ['.mvane', LEGACY_SHOW],
  ].map(([key, value]) => [
    'add',
    `${CLASSES}\\${key}`,
    '/ve',
    '/t',
    'REG_SZ',
    '/d',
    `${value}`,
    '/f',
  ]);
}

/** What `reg` is called with to tell what opens show files: the extension's program, its command. */
export const associationQueries = ['.tavl', `${SHOW}\\shell\\open\\command`].map((key) => [
  'query',
  `${CLASSES}\\${key}`,
  '/ve',
]);

/** Reads what `reg query` has printed, in any language; nothing where it failed. */
export function readAssociation(
  extensionOutput: string | undefined,
  commandOutput: string | undefined,
): { registered: boolean; command: string } {
  const isOurs = extensionOutput?.toLowerCase().includes(SHOW.toLowerCase()) ?? false;
  return {
    registered: isOurs && commandOutput !== undefined,
    command: /REG_SZ\s+(.*)/.exec(commandOutput ?? '')?.[1]?.trim() ?? '',
  };
}
