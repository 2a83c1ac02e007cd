import { createSystemClock } from '../morvane-core/clock';
import { createServices } from './services';

createServices({ bridge: PageBridge, clock: createSystemClock() }).startup.start();
