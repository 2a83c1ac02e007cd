import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Handlers } from '../../bridge/operations';
import type { RecentProject } from '../../bridge/requests/shows';
import type { Clock } from '../../morvane-core/clock';
import { errorText } from '../../morvane-core/error-text';
import { createQueue } from '../../morvane-core/queue';
import { isRecord, recordOf } from '../../morvane-core/settings/stored-values';
import { isSameFile, lookAt } from '../files/look-at';
import { replaceFile } from '../files/replace-file';

const MOST_RECENT = 18;

interface State {
  /** The newest first. */
  recentProjects: RecentProject[];
  lastSession: RecentProject | null;
}

/** The shows that were open lately, and what the start window offers to resume. */
export interface StartupState {
  /** Each show once, as it was opened last, and without those that are gone. */
  load(): Promise<State>;
  /** The show was opened or saved just now. Never fails: the show matters more. */
  rememberProject(path: string): Promise<void>;
  handlers: Pick<Handlers, 'getRecentProjects' | 'rememberProject' | 'clearRecentProjects'>;
}

export function createStartupState(userData: string, date: Clock['date']): StartupState {
  const path = join(userData, 'startup-state.json');
  const queue = createQueue();

  const change = (changed: (state: State) => State) =>
    queue(async () => {
      const state = changed(await read(path));
      await replaceFile(path, JSON.stringify(state, null, 2));
      return state;
    });

  async function load(): Promise<State> {
    const state = await queue(() => read(path));
    const paths = state.recentProjects.map((project) => project.path);
    const seen = await lookAt(paths);
    const isRepeated = (i: number) => seen.slice(0, i).some((newer) => isSameFile(newer, seen[i]));
    const dropped = new Set(paths.filter((_, i) => seen[i] === 'missing' || isRepeated(i)));
    const stays = (project: RecentProject) => !dropped.has(project.path);
    if (dropped.size === 0) return state;
    const withoutDropped = (now: State) => ({
      ...now,
      recentProjects: now.recentProjects.filter(stays),
    });
    try {
      // Others may have been opened meanwhile.
      return await change(withoutDropped);
    } catch (error) {
      console.warn('[Tavolen] recent projects:', errorText(error));
      return withoutDropped(state);
    }
  }

  async function rememberProject(path: string): Promise<void> {
    const project = { path, lastOpenedAt: date().toISOString() };
    await change(({ recentProjects }) => {
      const others = recentProjects.filter((other) => other.path !== path);
      return {
        recentProjects: [project, ...others].slice(0, MOST_RECENT),
        lastSession: project,
      };
    }).catch((error) => console.warn('[Tavolen] recent projects:', errorText(error)));
  }

  return {
    load,
    rememberProject,

    handlers: {
      async getRecentProjects() {
        const { recentProjects } = await load();
        return { ok: true, recentProjects };
      },
      async rememberProject(_from, path) {
        await rememberProject(path);
        return { ok: true };
      },
      async clearRecentProjects() {
        await change((state) => ({ ...state, recentProjects: [] }));
        return { ok: true };
      },
    },
  };
}

/** What can't be read counts as empty. */
async function read(path: string): Promise<State> {
  const text = await readFile(path, 'utf8').catch(() => '');
  const { recentProjects, lastSession } = recordOf(parsed(text));
  return {
    recentProjects: (Array.isArray(recentProjects) ? recentProjects : []).flatMap(
      (entry) => readProject(entry) ?? [],
    ),
    lastSession: readProject(lastSession),
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Older files hold only the path. */
function readProject(entry: unknown): RecentProject | null {
  const { path, lastOpenedAt } = isRecord(entry) ? entry : { path: entry, lastOpenedAt: undefined };
  if (typeof path !== 'string' || !path) return null;
  return typeof lastOpenedAt === 'string' ? { path, lastOpenedAt } : { path };
}
