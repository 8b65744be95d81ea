import type { PageEndpoint } from '../page-endpoint.ts'

/** Exposes the whole endpoint to the page, so that the checks can drive it from the main process. */
export function installContractBridge(page: PageEndpoint, crash: () => void = () => {}): void {
  const heard: unknown[][] = []
  let stop = () => {}
  page.fixZoom()
  page.expose('contract', {
    systemName: page.systemName,
    bootArguments: page.bootArguments,
    invoke: page.invoke,
    send: page.send,
    listen(channel: string) {
      stop = page.on(channel, (...args) => heard.push(args))
    },
    stop: () => stop(),
    heard: () => heard,
    crash,
  })
}
