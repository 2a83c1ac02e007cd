/**
 * The files that one of the names means, or all without names. Ends the process when a name means none:
 * whoever misspelt it would take the others' success for its own.
 * @param {string[]} files
 * @param {string[]} names
 * @param {(file: string, name: string) => boolean} means
 * @returns {string[]}
 */
export function findNamed(files, names, means) {
  const unknown = names.filter((name) => !files.some((file) => means(file, name)));
  if (unknown.length > 0) {
    console.error(`Nothing is named ${unknown.join(' or ')}.`);
    process.exit(1);
  }
  return names.length === 0
    ? files
    : files.filter((file) => names.some((name) => means(file, name)));
}
