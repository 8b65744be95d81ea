import type { PageEndpoint } from '../page-endpoint.ts'

export function createElectronPage(): PageEndpoint {
  throw new Error('not built yet')
}
