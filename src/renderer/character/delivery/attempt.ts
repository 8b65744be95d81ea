/** Calls a speaker or a card writer, for which a throw counts as a refusal. */
export function attempt<Result>(call: () => Result, refused: Result): Result {
  try {
    return call()
  } catch (error) {
    console.warn('[jarn-delivery] a delivery failed:', error)
    return refused
  }
}
