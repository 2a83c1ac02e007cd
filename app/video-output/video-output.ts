import { createSystemClock } from '../morvane-core/clock';
import { createTestPattern } from './test-pattern/test-pattern';

morvaneVideoIPC.on('video-output-test-pattern', createTestPattern(createSystemClock()));
