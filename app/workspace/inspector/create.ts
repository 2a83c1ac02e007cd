import { bindParts } from '../bind-parts';
import type { Inspector } from '.';
import { createPanel, type Panel, type PanelNeeds } from './panel';
import { createTabStrip } from './tab-strip';

export function createInspector(services: PanelNeeds): Inspector {
  const { bindTabs, ...tabs } = createTabStrip(services);
  let panel: Panel | null = null;

  return {
    bind() {
      bindParts(services.log, [
        ['the tabs', bindTabs],
        [
          'the inspector',
          () => {
            panel = createPanel(services);
          },
        ],
      ]);
    },
    ...tabs,
    drawSoon: () => panel?.drawSoon(),
    stopGeneralPreview: () => panel?.stopGeneralPreview(),
    refreshNetworkStatusProfiles: async () => panel?.refreshNetworkStatusProfiles(),
    refreshAutomationMidiProfiles: (inputs) => panel?.refreshAutomationMidiProfiles(inputs),
  };
}
