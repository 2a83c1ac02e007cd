/**
 * Runs a part of what the page shows. When it fails, the others go on, and the failure is told
 * once.
 */
export function createAttempts(): (part: object, work: () => void) => void {
  const failed = new WeakSet<object>();
  return (part, work) => {
    try {
      work();
    } catch (error) {
      if (!failed.has(part)) console.error('The page could not show what runs', error);
      failed.add(part);
    }
  };
}
