import type { Startup } from '.';
import type { BindingNeeds } from './bindings';
import { startUp } from './start-up';

export function createStartup(services: BindingNeeds): Startup {
  return { start: () => startUp(services) };
}
