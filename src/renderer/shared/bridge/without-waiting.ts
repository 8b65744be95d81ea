/** Makes a bridge call whose result nobody needs. A failure is dropped, whether it throws or rejects. */
export function withoutWaiting(call: () => unknown): void {
  try {
    Promise.resolve(call()).catch(() => {})
  } catch {
    // The page's state never depends on such a call.
  }
}
