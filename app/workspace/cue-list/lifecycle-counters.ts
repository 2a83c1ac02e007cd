/** What happened in this page since it was loaded, for whoever looks into a page that got slow. */
export const MorvaneLifecycleDebugCounters = {
  workspaceModeSwitches: 0,
  workspaceRafScheduled: 0,
  workspaceRafCompleted: 0,
  workspaceRafCancelled: 0,
  renderCuesCalls: 0,
  renderCueListTabsCalls: 0,
};
