import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/**
 * Which of the outputs the system plays on by default. On Linux the browser doesn't tell, but it
 * lists them in the sound server's order.
 */
export async function findSystemDefault(outputs: number): Promise<number> {
  if (process.platform !== 'linux' || outputs < 2) return 0;
  try {
    const [chosen, all] = await Promise.all(
      [['get-default-sink'], ['list', 'short', 'sinks']].map(async (question) => {
        const { stdout } = await run('pactl', question, { timeout: 1000 });
        return stdout.trim().split('\n');
      }),
    );
    const names = all?.map((line) => line.split('\t')[1]) ?? [];
    return names.length === outputs ? Math.max(0, names.indexOf(chosen?.[0])) : 0;
  } catch {
    return 0;
  }
}
