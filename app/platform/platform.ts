/** What the application needs of a desktop. Sizes and places are in the desktop's own pixels. */
export interface Desktop {
  /** False on a machine without a screen, where windows exist but nobody sees them. */
  readonly visible: boolean;
  /** The connected displays, the primary one first. */
  displays(): Promise<readonly Display[]>;
  /** Opens a window and shows it at once; its page loads later, see `loaded`. */
  createWindow(options: WindowOptions): Promise<DesktopWindow>;
  /** Opens a page that will fill a display; nobody sees it before `show`. */
  createOutputWindow(options: OutputWindowOptions): Promise<OutputWindow>;
  /** Opens a page that works without being seen, as soon as there is a window. */
  openHiddenPage(options: HiddenPageOptions): Promise<HiddenPage>;
  /**
   * Keys do nothing in a window until it is clicked, or until the function that is returned is
   * called. They are meant for a native dialog, which may lie in front and yet lack the keyboard.
   */
  holdKeys(): () => void;
  /** What pages play from now on finds a sound server that has started anew. */
  restartSound(): Promise<void>;
  /** The desktop is gone though nobody asked it to end: the application can only end, too. */
  onLost(listener: () => void): () => void;
  /**
   * Closes every window without asking, keeps what their pages have stored, and ends the desktop's
   * processes. Answers whether these had died before.
   */
  end(): Promise<boolean>;
}

export interface Size {
  width: number;
  height: number;
}

export interface Rect extends Size {
  x: number;
  y: number;
}

export interface Display {
  id: string;
  /** The operator knows it as "Display 1". Those that stay keep theirs when another is unplugged. */
  index: number;
  label: string;
  primary: boolean;
  bounds: Rect;
  /** The part that no task bar or dock covers. */
  workArea: Rect;
  scaleFactor: number;
}

export interface WindowOptions {
  /** The window's title until its page sets another one. */
  title: string;
  /** Outside measures, the frame included. */
  bounds: Rect;
  /** A window made smaller than this springs back. */
  minSize: Size;
  /** Shown until the page draws, as `#rrggbb`. */
  background: string;
  /** The file of the page. Only this page is ever shown in the window. */
  page: string;
  /** 1 is the page's own size. */
  zoomFactor: number;
  /** Its keys run the show. A click on a film that covers another window gives it the keyboard. */
  runsShow: boolean;
  /**
   * A function expression, run before the page's first script with a `PageDesktop` as its argument.
   * Asked for anew with each load.
   */
  beforePage(): string;
}

export interface OutputWindowOptions
  extends Pick<WindowOptions, 'title' | 'background' | 'page' | 'beforePage'> {
  /**
   * The display that it is meant for, if that is connected. Asked anew whenever displays change, so
   * one that comes later gets its window then.
   */
  findDisplay(connected: readonly Display[]): Display | undefined;
  /** Stands in the page's address, as `?route=`. */
  route: string;
  /** Where both are on one display, the window in which the operator works stays above it. */
  staysBehind: boolean;
  /**
   * Whether it has nothing to show by now. It then makes way for windows in which the operator works,
   * and stays black on a display without any.
   */
  isIdle(): boolean;
  /** Hears which display the window is for; null while that isn't connected. */
  onPlace(display: Display | null): void;
}

/**
 * A window for an audience. The operator keeps the keyboard, whatever is shown or clicked. It follows
 * its display when that moves or gets another size; while that is unplugged nobody sees it.
 */
export interface OutputWindow {
  readonly loaded: Promise<void>;
  readonly closed: Promise<void>;
  /**
   * Fills its display, one pixel of the page a pixel of the display. `isFirst`: a GO, or another start,
   * has led to this film before all others there, so it comes in front of other programs' windows, too.
   */
  show(isFirst: boolean): Promise<void>;
  close(): Promise<void>;
  onPageGone(listener: (how: 'closed' | 'crashed') => void): () => void;
  handText(text: string): Promise<void>;
}

export interface HiddenPageOptions {
  /** The file of the page. */
  page: string;
  /** A function expression, run before the page's first script. */
  beforePage: string;
}

export interface HiddenPage {
  /** Resolves when the page is gone, also when it has crashed. */
  readonly closed: Promise<void>;
  close(): Promise<void>;
}

/** What the desktop offers inside a page. */
export interface PageDesktop {
  /** Where a dropped file lies; empty when nobody can tell. */
  pathOf(file: File): string;
  /** Hears each text that the application hands to this page. */
  onText(listener: (text: string) => void): void;
  /**
   * Lets keys do nothing in this page until it is clicked, or until the function that is returned is
   * called. For the time from a request for a native dialog until that is there.
   */
  holdKeys(): () => void;
}

export type MenuKey = 'Ctrl+Plus' | 'Ctrl+Minus' | 'Ctrl+0' | 'F11';

export type TextCommand = 'undo' | 'redo' | 'paste';

export interface DesktopWindow {
  /** Resolves once the page has finished its first load. */
  readonly loaded: Promise<void>;
  /** Resolves when the window is gone, whoever closed it. */
  readonly closed: Promise<void>;
  setTitle(title: string): Promise<void>;
  /** Restores the window when it is minimised, shows it and gives it the focus. */
  focus(): Promise<void>;
  /** Whether the operator has this window in hand: it was the last one opened, focused or clicked. */
  isFocused(): boolean;
  /** Closes the window without asking anybody, also when its page hangs. */
  close(): Promise<void>;
  /**
   * Tells that the operator wants to close the window. It stays open until `close` is called.
   * Without a listener the window closes by itself.
   */
  onCloseRequested(listener: () => void): () => void;
  /** The page is gone: its window closed, or it crashed. */
  onPageGone(listener: (how: 'closed' | 'crashed') => void): () => void;
  /** The page gets it by `PageDesktop.onText`, and nobody else does. */
  handText(text: string): Promise<void>;
  /** Loads a crashed page again. The operator can do that in its window, too. */
  reload(): Promise<void>;
  /** A key of the View menu was pressed in the window, and its page didn't keep it for itself. */
  onMenuKey(listener: (key: MenuKey) => void): () => void;
  /** What the page writes to its console. */
  onConsole(listener: (text: string) => void): () => void;
  /** Whether the page's script answers within `ms`. */
  answersWithin(ms: number): Promise<boolean>;
  /** Each level is a step of the desktop's zoom; 0 is 100 %. */
  zoomLevel(): number;
  setZoomLevel(level: number): Promise<void>;
  toggleFullScreen(): Promise<void>;
  /**
   * Does this to the field that has the focus, as its key would. A page may not paste by itself, and
   * hears of no other way back through a text.
   */
  editText(command: TextCommand): Promise<void>;
}
