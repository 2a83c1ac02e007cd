import { createSystemClock } from '../morvane-core/clock';
import { createServices } from './create-services';
import { publishPageGlobals } from './page-globals';

const services = createServices({ bridge: PageBridge, clock: createSystemClock() });
publishPageGlobals(services);
services.startup.start();
