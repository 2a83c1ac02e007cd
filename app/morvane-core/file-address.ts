/** Paths and the addresses at which pages find the same files. */

/** Anything may stand in a name, `#` and `?` too. */
export function toFileAddress(path: string): string {
  const slashed = isWindowsPath(path) ? path.replaceAll('\\', '/') : path;
  const rooted = slashed.startsWith('/') ? slashed : `/${slashed}`;
  const server = isWindowsPath(path) && rooted.startsWith('//');
  return `${server ? 'file:' : 'file://'}${encodeURI(rooted).replace(/[#?]/g, encodeURIComponent)}`;
}

/** The path of a `file:` address, as the system that it belongs to writes it. */
export function fromFileAddress(address: string): string {
  const [, server = '', encoded = ''] = address.match(/^file:(?:\/\/([^/]*))?(.*)$/i) ?? [];
  const path = decoded(encoded);
  if (server && server.toLowerCase() !== 'localhost') {
    return `\\\\${decoded(server)}${path.replaceAll('/', '\\')}`;
  }
  return /^\/[a-z]:/i.test(path) ? path.slice(1).replaceAll('/', '\\') : path;
}

/** Where what is named by a path or an address lies on this machine; empty when it lies elsewhere. */
export function getLocalPath(source: string): string {
  const trimmed = source.trim();
  if (/^(blob|data|https?):/i.test(trimmed)) return '';
  return /^file:/i.test(trimmed) ? fromFileAddress(trimmed) : trimmed;
}

/** The last part of a path of any system. */
export function fileNameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

function isWindowsPath(path: string): boolean {
  return /^([a-z]:[\\/]|\\\\)/i.test(path);
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
