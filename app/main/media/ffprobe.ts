import type { MediaFailure } from '../../bridge/requests/media';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { loadFastStart, startProgram } from '../../morvane-native/programs/start-program';
import { yieldToShow } from '../../morvane-native/programs/yield-to-show';

const TIME_LIMIT_MS = 15_000;
const LONGEST_REPORT = 4 * 1024 * 1024;
const LONGEST_COMPLAINT = 256 * 1024;

/**
 * Runs the program on one file, and answers its report or why there is none. Unless GO waits for it,
 * the show goes first.
 */
export async function runFfprobe(
  executable: string,
  file: string,
  clock: Clock,
  isForGo: boolean,
): Promise<{ ok: true; report: unknown } | MediaFailure> {
  await loadFastStart();
  return new Promise((answer) => {
    let output = '';
    let complaint = '';
    const args = ['-v', 'error', '-show_format', '-show_streams', '-of', 'json', file];
    const program = startProgram(executable, args);
    if (!isForGo) yieldToShow(program);
    const stopWaiting = clock.after(TIME_LIMIT_MS, () => {
      settle({ ok: false, code: 'TIMEOUT', error: 'Media inspection timed out' });
    });

    /** Only the first outcome counts. */
    function settle(outcome: { ok: true; report: unknown } | MediaFailure): void {
      stopWaiting();
      program.kill();
      answer(outcome);
    }

    program.stdout.setEncoding('utf8').on('data', (piece: string) => {
      if (output.length < LONGEST_REPORT) output += piece;
      else {
        settle({
          ok: false,
          code: 'OUTPUT_LIMIT',
          error: 'FFprobe output exceeded the safe limit',
        });
      }
    });
    program.stderr.setEncoding('utf8').on('data', (piece: string) => {
      if (complaint.length < LONGEST_COMPLAINT) complaint += piece;
    });
    program.ended.then(
      (code) =>
        settle(
          code === 0
            ? parse(output)
            : {
                ok: false,
                code: 'FFPROBE_FAILED',
                error: 'FFprobe could not inspect this media file',
                detail: complaint.trim(),
                executable,
              },
        ),
      (error) =>
        settle({
          ok: false,
          code: 'FFPROBE_UNAVAILABLE',
          error: 'FFprobe is unavailable',
          detail: errorText(error),
          executable,
        }),
    );
  });
}

function parse(output: string): { ok: true; report: unknown } | MediaFailure {
  try {
    return { ok: true, report: JSON.parse(output || '{}') };
  } catch (error) {
    const detail = errorText(error);
    return { ok: false, code: 'INVALID_JSON', error: 'FFprobe returned invalid metadata', detail };
  }
}
