import { translatePage } from '../locales/translate-page';

translatePage(PageBridge);
