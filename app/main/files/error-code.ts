/** The system's name for what went wrong with a file, like "ENOENT"; empty for other errors. */
export function errorCode(error: unknown): string {
  return error instanceof Error && 'code' in error ? String(error.code) : '';
}
