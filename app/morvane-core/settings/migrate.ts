import type { AnyRecord } from '../../bridge/request';
import { mergeSettings } from './merge';
import { numberOf, recordOf } from './stored-values';

/**
 * Before version 2, control from outside was off unless somebody switched it on. Where all of it is
 * still off, it is switched on, as for new users.
 */
export function migrate(stored: unknown): AnyRecord {
  const settings = recordOf(stored);
  if (numberOf(settings.schemaVersion, 0, 0) >= 2 || !isUntouched(recordOf(settings.control))) {
    return settings;
  }
  return mergeSettings(settings, {
    control: {
      osc: { enabled: true, receive: true, send: false },
      midi: { enabled: true },
      timecode: { enabled: true, source: 'Internal', frameRate: '30' },
    },
  });
}

function isUntouched(control: AnyRecord): boolean {
  const osc = recordOf(control.osc);
  return (
    osc.enabled === false &&
    osc.receive !== false &&
    osc.send === false &&
    recordOf(control.midi).enabled === false &&
    recordOf(control.timecode).enabled === false
  );
}
