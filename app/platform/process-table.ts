import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';

export interface RunningProcess {
  id: number;
  parent: number;
  /** Processor time since the process has started, on all cores together. */
  cpuSeconds: number;
}

export interface ProcessTable {
  read(): Promise<RunningProcess[]>;
  end(): void;
}

/** Prints a line for each process, then an empty one, whenever it reads a line. */
interface Lister {
  program: string;
  args: string[];
  parse(line: string): RunningProcess | null;
}

interface Question {
  resolve(processes: RunningProcess[]): void;
  reject(error: Error): void;
}

/** What runs on this machine. */
export function createProcessTable(): ProcessTable {
  if (process.platform !== 'win32') return tableOf(processLister(process.platform));
  return {
    read: async () => (await import('./windows-processes')).listProcesses(),
    end() {},
  };
}

/**
 * One program stands by to tell what runs, since starting one each time, or reading hundreds of files,
 * would hold up the main process. It ends with this process at the latest.
 */
export function tableOf({ program, args, parse }: Lister): ProcessTable {
  let running: { ask(question: Question): void; end(): void } | null = null;

  function start() {
    const lister = spawn(program, args, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
    const questions: Question[] = [];
    let processes: RunningProcess[] = [];

    createInterface({ input: lister.stdout }).on('line', (line) => {
      const found = parse(line);
      if (found) processes.push(found);
      if (line !== '') return;
      questions.shift()?.resolve(processes);
      processes = [];
    });
    const lost = () => {
      running = null;
      for (const { reject } of questions.splice(0)) reject(new Error(`${program} has ended.`));
    };
    lister.on('error', lost).on('exit', lost);
    lister.stdin.on('error', lost);
    return {
      ask(question: Question) {
        questions.push(question);
        lister.stdin.write('\n');
      },
      end: () => lister.stdin.end(),
    };
  }

  return {
    read: () =>
      new Promise((resolve, reject) => {
        running ??= start();
        running.ask({ resolve, reject });
      }),
    end: () => running?.end(),
  };
}

export function processLister(system: NodeJS.Platform): Lister {
  const shell = (list: string) => ({
    program: 'sh',
    args: ['-c', `while read -r line; do ${list}; echo; done`],
  });
  switch (system) {
    case 'darwin':
      return {
        ...shell('LC_ALL=C ps -A -o pid=,ppid=,time='),
        parse: (line) =>
          fromColumns(line, (time) =>
            time.split(':').reduce((seconds, part) => seconds * 60 + Number(part), 0),
          ),
      };
    default:
      // `cat` would wake the main process for each line.
      return { ...shell(`grep -ahs '' /proc/[0-9]*/stat`), parse: fromStat };
  }
}

function fromColumns(line: string, toSeconds: (time: string) => number): RunningProcess | null {
  const [id, parent, time] = line.trim().split(/\s+/);
  if (!id || !parent || !time) return null;
  return { id: Number(id), parent: Number(parent), cpuSeconds: toSeconds(time) };
}

/** The program's name, in brackets, may hold anything. Times are in hundredths of a second. */
function fromStat(line: string): RunningProcess | null {
  const columns = /^(\d+) \(.*\) \S (\d+) (?:\S+ ){9}(\d+) (\d+) /.exec(line);
  if (!columns) return null;
  const [id = 0, parent = 0, user = 0, system = 0] = columns.slice(1).map(Number);
  return { id, parent, cpuSeconds: (user + system) / 100 };
}
