import type { Startup } from '.';
import type { BindingNeeds } from './bindings';
import { runMorvaneMenuAction } from './menu-actions';
import { startUp } from './start-up';

export function createStartup(services: BindingNeeds): Startup {
  return {
    start: () => startUp(services),
    runMorvaneMenuAction: (action) => runMorvaneMenuAction(services, action),
  };
}
