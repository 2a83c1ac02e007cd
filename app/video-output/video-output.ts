import { createSystemClock } from '../morvane-core/clock';
import { createPictures } from './sources/pictures';
import { createTestPattern } from './test-pattern/test-pattern';

const clock = createSystemClock();
const pictures = createPictures(clock);

morvaneVideoIPC.on('video-output-play', pictures.play);
morvaneVideoIPC.on('video-output-command', pictures.command);
morvaneVideoIPC.on('video-output-test-pattern', createTestPattern(clock));
