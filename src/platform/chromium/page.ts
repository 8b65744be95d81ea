import type { PageEndpoint } from '../page-endpoint.ts'

export function createChromiumPage(): PageEndpoint {
  throw new Error('not built yet')
}
