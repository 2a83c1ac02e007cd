import type { Protocol } from 'devtools-protocol';

/** What a page may use without asking the operator. */
export type PagePermission = keyof typeof browserPermissions;

const browserPermissions = {
  media: ['audioCapture', 'videoCapture'],
  microphone: ['audioCapture'],
  camera: ['videoCapture'],
  'speaker-selection': ['speakerSelection'],
  audioCapture: ['audioCapture'],
  'display-capture': ['displayCapture'],
  // The browser lets no page reach MIDI without the right to system exclusive messages.
  midi: ['midi', 'midiSysex'],
} as const satisfies Record<string, readonly Protocol.Browser.PermissionType[]>;

export function toBrowserPermissions(
  permissions: readonly PagePermission[],
): Protocol.Browser.PermissionType[] {
  return [...new Set(permissions.flatMap((permission) => browserPermissions[permission]))];
}
