/** What happened in this page since it was loaded, for whoever looks into a page that got slow. */
export const MorvaneLifecycleDebugCounters = {
  /** Every request for a mode, also for the present one. */
  workspaceModeGeneration: 0,
  workspaceModeSwitches: 0,
  workspaceRafScheduled: 0,
  workspaceRafCompleted: 0,
  workspaceRafCancelled: 0,
  // These stay 0: a frame is cancelled before it could be out of date, and the panels stay where
  // they are.
  workspaceRafIgnored: 0,
  previewReparents: 0,
  masterVuReparents: 0,
  renderCuesCalls: 0,
  renderCueListTabsCalls: 0,
};
