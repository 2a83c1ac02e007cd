/**
 * The item of the pages' common `localStorage` in which the workspace notes how its selected Video
 * cue stands on its output. The settings window shows it above the preview of that output.
 */
export const ROUTING_PREVIEW = 'morvane.activeVideoRoutingPreview';
