import { createSystemClock } from '../morvane-core/clock';
import { publishPageGlobals } from './console/page-globals';
import { createServices } from './create-services';

const services = createServices({ bridge: PageBridge, clock: createSystemClock() });
publishPageGlobals(services);
services.startup.start();
