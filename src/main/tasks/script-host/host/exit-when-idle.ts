const POLL_MS = 250
const IDLE_POLLS = 2
const STREAMS = /^(?:PipeWrap|TTYWrap)$/

/** The port to the main process would keep a host running for ever, so it exits once its module has nothing to do. */
export function exitWhenIdle(hasNoChildren: () => boolean, intervalMs = POLL_MS): void {
  const active = () => process.getActiveResourcesInfo()
  // Reading them opens the streams, which then count as active.
  const streams =
    [process.stdout, process.stderr].length && active().filter((name) => STREAMS.test(name)).length
  let idlePolls = 0
  const timer = setInterval(() => {
    let own = streams
    const others = active().filter((name) => !(STREAMS.test(name) && own-- > 0))
    idlePolls = others.length === 0 && hasNoChildren() ? idlePolls + 1 : 0
    if (idlePolls < IDLE_POLLS) return
    clearInterval(timer)
    process.exit()
  }, intervalMs)
  timer.unref()
}
