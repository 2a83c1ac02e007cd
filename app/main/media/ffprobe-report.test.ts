import assert from 'node:assert/strict';
import test from 'node:test';
import { normalizeFfprobeResult } from './ffprobe-report';

const file = { size: 1000, modifiedMs: 12.5 };
const read = (...streams: object[]) => normalizeFfprobeResult({ streams }, 'Bell.wav', file);

test('rates are read as the program writes them', () => {
  const cases: [text: unknown, rate: number | null][] = [
    ['30000/1001', 30000 / 1001],
    [' 25 ', 25],
    ['0/0', null],
    ['1/0', null],
    ['N/A', null],
    [undefined, null],
  ];
  for (const [text, rate] of cases) {
    const { video } = read({ codec_type: 'video', avg_frame_rate: text });
    assert.equal(video.present && video.frameRate, rate, String(text));
  }
});

test('the bit depth of sound comes from whatever tells it first', () => {
  const cases: [stream: Record<string, unknown>, bits: number | null][] = [
    [{ bits_per_raw_sample: '24', codec_name: 'pcm_s32le' }, 24],
    [{ bits_per_sample: 0, codec_name: 'pcm_s24le', sample_fmt: 's32' }, 24],
    [{ bits_per_sample: 0, codec_name: 'mp3', sample_fmt: 'fltp' }, 32],
    [{ codec_name: 'aac', sample_fmt: 's16p' }, 16],
    [{ codec_name: 'mp3' }, null],
  ];
  for (const [stream, bits] of cases) {
    const { audio } = read({ codec_type: 'audio', ...stream });
    assert.equal(audio.present && audio.bitDepth, bits, JSON.stringify(stream));
  }
});

test('a song with a cover holds no film, and a film with one is the film', () => {
  const cover = { codec_type: 'video', width: 600, disposition: { attached_pic: 1 } };
  const film = { codec_type: 'video', width: 1920, disposition: { attached_pic: 0 } };
  assert.equal(read({ codec_type: 'audio' }, cover).video.present, false);
  const { video } = read(cover, film);
  assert.equal(video.present && video.width, 1920);
});

test('a report that leaves things out still makes a whole record', () => {
  const sound = {
    codec_type: 'audio',
    codec_name: 'pcm_f32le',
    duration: '3.5',
    sample_rate: '44100',
  };
  const record = read(sound);
  assert.equal(record.durationSeconds, 3.5);
  assert.deepEqual(record.sourceIdentity, { sizeBytes: 1000, modifiedMs: 12.5 });
  assert.deepEqual(record.video, { present: false });
  assert.ok(record.audio.present);
  assert.equal(record.audio.formatType, 'pcm-float');
  assert.equal(record.audio.sampleRate, 44_100);

  // The container speaks for the file, also when it has nothing to say.
  const silent = { format: { duration: 'N/A' }, streams: [sound] };
  assert.equal(normalizeFfprobeResult(silent, 'Bell.wav', file).durationSeconds, 0);
});
