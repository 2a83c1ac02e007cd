import assert from 'node:assert/strict';
import test from 'node:test';
import { startMedia } from '../../../test/support/media-engine';
import { createPreparationRequests } from './preparation-requests';

const page = { id: 1, kind: 'workspace' } as const;
const { preparations } = startMedia();

test('a request that fails is answered with its reason', () => {
  const broken = {
    stats() {
      throw new Error('No stats today.');
    },
  };
  const { handlers } = createPreparationRequests(Object.assign(preparations, broken));
  const cases = [
    [
      handlers.getNativeAudioPreparationStats(),
      { code: 'MEDIA_NATIVE_EXCEPTION', message: 'No stats today.' },
    ],
    [
      handlers.releaseNativePreparedAudio(page, 7),
      { code: 'PREPARATION_NOT_FOUND', message: 'This sound is not prepared.' },
    ],
  ] as const;
  for (const [reply, error] of cases) assert.deepEqual(reply, { ok: false, apiVersion: 1, error });
});
