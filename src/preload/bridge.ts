import type { PageEndpoint } from '../platform/page-endpoint.ts'

/** Gives the page its named objects, before any script of its own runs. */
export function installBridge(page: PageEndpoint): void {
  page.fixZoom()
}
