import type { Startup } from '.';
import { type StartupNeeds, startUp } from './start-up';

export function createStartup(services: StartupNeeds): Startup {
  return { start: () => startUp(services) };
}
