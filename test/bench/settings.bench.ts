import { createSettingsManager } from '../../app/main/settings/settings-manager';
import { temporaryFolder } from '../support/temporary-folder';
import { showFigure, timeOf } from './figures';

const LOADS = 100;

const userData = temporaryFolder();
const point = { x: 0.5, y: 0.5 };
const zone = { geometryMode: 'mesh4', meshPoints: Array(16).fill(point) };
const output = { isDefault: false, zones: Array(4).fill(zone) };
await createSettingsManager(userData).save({ video: { outputProfiles: Array(8).fill(output) } });

/** Each time by a store that has not seen the file yet. */
async function firstLoads(): Promise<void> {
  for (let load = 0; load < LOADS; load += 1) await createSettingsManager(userData).load();
}

const settings = createSettingsManager(userData);
async function furtherLoads(): Promise<void> {
  for (let load = 0; load < LOADS; load += 1) await settings.load();
}

await showFigure({
  name: 'Load unchanged settings, beside a first load',
  atMost: 0.05,
  measure: async () => (await timeOf(furtherLoads)) / (await timeOf(firstLoads)),
});
