import { createSystemClock } from '../morvane-core/clock';
import { createServices } from './create-services';

createServices({ bridge: PageBridge, clock: createSystemClock() }).startup.start();
