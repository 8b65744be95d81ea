// The application gives a request a few seconds, which suits a user's computer. A test machine that is busy may need
// longer for the same. A deadline below a second is a test's own, and stays.
const STRETCH = 10

const { timeout } = AbortSignal

function stretchedTimeout(ms: number): AbortSignal {
  return timeout.call(AbortSignal, ms < 1000 ? ms : STRETCH * ms)
}

// Files that share a worker load this module once each.
if (timeout.name !== stretchedTimeout.name) AbortSignal.timeout = stretchedTimeout
