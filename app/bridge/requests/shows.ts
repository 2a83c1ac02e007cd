import { opensFileDialog, type Result, request, type Skipped } from '../request';

/** A show file as it was read. */
export interface ReadShow {
  path: string;
  data: string;
}

/** A show that the operator has chosen, as it was read. */
export interface ChosenShow extends ReadShow {
  /** How long ago that was: its drive may have taken minutes, or a package had to be unpacked. */
  waitedMs: number;
}

export interface RecentProject {
  path: string;
  /** ISO 8601; missing in entries that come from older versions. */
  lastOpenedAt?: string;
}

export interface MissingMedia {
  cueId: string;
  cueName: string;
  source: string;
  /** Found at import, while the others were missing at export. */
  reason?: 'Packaged media missing' | 'Unsafe package path';
}

export interface ExternalMedia {
  cueId: string;
  source: string;
}

export type PackageExport =
  | { canceled: true; missingMedia?: MissingMedia[] }
  | {
      canceled: false;
      filePath: string;
      size: number;
      mediaCount: number;
      missingMedia: MissingMedia[];
      externalMedia: ExternalMedia[];
    };

export type ImportedPackage =
  | { canceled: true }
  | (ChosenShow & {
      canceled: false;
      packagePath: string;
      importFolder: string;
      mediaCount: number;
      missingMedia: MissingMedia[];
      externalMedia: ExternalMedia[];
    });

/** A show's text may have many megabytes, so it travels in pieces, one after the other. */
export interface TextPiece {
  data: string;
  /** Where in the whole text the piece stands. The one at 0 begins a text. */
  at: number;
  /** The length of the whole text. The piece that completes it has the text written. */
  length: number;
}

/** Whose unsaved work: that of the show at this path, which is empty for all that were never saved. */
export type WhoseSnapshot =
  | { path: string }
  /** The newest of all, whatever show it is of. */
  | 'newest'
  /** The newest one whose show has no file any more. Nobody can open that, and be offered the rest. */
  | 'newest without a file';

export interface RecoveryCandidate {
  id: string;
  projectPath: string;
  /** The show was saved, but its file is missing. */
  hasLostFile: boolean;
  projectName: string;
  savedAt: string;
  data: string;
  /** The snapshot's own file, and when it was written in milliseconds since the epoch. */
  file: string;
  updatedAt: number;
}

const done = request<Result>();
/**
 * What the operator chooses in a file dialog: null when they dismiss it, and the reason when none can
 * be shown, since a button that does nothing says nothing.
 */
type Choice<Chosen> = Chosen | { error: string } | null;
const noChoice = (error: string) => ({ error });

export const showFileRequests = {
  showSaveDialog: opensFileDialog(
    request<Choice<string>>(noChoice)('show-save-dialog', (defaultPath?: string) => [defaultPath]),
  ),
  saveShow: done('save-show', (piece: TextPiece & { filePath: string }) => [piece]),
  showOpenDialog: opensFileDialog(request<Choice<string>>(noChoice)('show-open-dialog', () => [])),
  /**
   * Reads the show at the path, or one that the operator chooses now. Its drive may take long, so
   * whoever waits for it lets the operator do other things.
   */
  openShow: opensFileDialog(
    request<Choice<ReadShow>>(noChoice)('open-show', (path?: string) => [path]),
    'page holds keys',
  ),
  showOpenTarget: opensFileDialog(request<Choice<string>>(noChoice)('show-open-target', () => [])),
  /** The paths of the files that are to become cues. */
  showOpenMedia: opensFileDialog(request<Choice<string[]>>(noChoice)('show-open-media', () => [])),
};

export const packageRequests = {
  /** What has become of the export is known once the show's text is whole. */
  exportMorvanePackage: opensFileDialog(
    request<Result<{ outcome?: PackageExport }>>()(
      'export-morvane-package',
      (piece: TextPiece & { projectName: string }) => [piece],
    ),
    'page holds keys',
  ),
  importMorvanePackage: opensFileDialog(
    request<Result<ImportedPackage>>()('import-morvane-package', () => []),
  ),
};

export const projectRequests = {
  getRecentProjects: request<Result<{ recentProjects: RecentProject[] }>>()(
    'recent-projects:get',
    () => [],
  ),
  /** The show at this path is open now. */
  rememberProject: done('recent-projects:remember', (path: string) => [path]),
  clearRecentProjects: done('recent-projects:clear', () => []),
  selectProjectFolder: opensFileDialog(
    request<Result<{ folder: string }>>()('settings-select-project-folder', () => []),
  ),
  writeRecoverySnapshot: request<Result<{ file?: string } & Skipped>>()(
    'project-recovery:write',
    /** The path is empty for a show that was never saved. */
    (piece: TextPiece & { projectPath: string }) => [piece],
  ),
  clearRecoverySnapshot: done('project-recovery:clear', (projectPath?: string) => [
    projectPath ?? '',
  ]),
  getRecoveryCandidate: request<Result<{ candidate: RecoveryCandidate | null }>>()(
    'project-recovery:get-candidate',
    (whose: WhoseSnapshot = 'newest') => [whose],
  ),
  discardRecoveryCandidate: done('project-recovery:discard', (id?: string) => [id ?? '']),
};
