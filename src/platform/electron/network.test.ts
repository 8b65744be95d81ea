import { expect, it, vi } from 'vitest'

type Listener = (
  request: { url: string; requestHeaders: Record<string, string> },
  proceed: (answer: { requestHeaders: Record<string, string> }) => void,
) => void
const session = vi.hoisted(() => ({ urls: [] as string[], listener: undefined as unknown }))
vi.mock('electron', () => ({
  session: {
    defaultSession: {
      webRequest: {
        // As Electron does: a later listener takes the place of the earlier one.
        onBeforeSendHeaders: ({ urls }: { urls: string[] }, listener: Listener) =>
          Object.assign(session, { urls, listener }),
      },
    },
  },
}))

it('changes the headers for every address that was asked for', async () => {
  const network = (await import('./network.ts')).createNetwork()
  network.changeRequestHeaders('https://one.example/functions/', (headers) => ({ ...headers, device: '1' }))
  network.changeRequestHeaders('https://two.example/', (headers) => ({ ...headers, device: '2' }))
  expect(session.urls).toEqual(['https://one.example/*', 'https://two.example/*'])
  const sent = (url: string) => {
    let headers = {}
    ;(session.listener as Listener)({ url, requestHeaders: { accept: '*' } }, (answer) => {
      headers = answer.requestHeaders
    })
    return headers
  }
  expect(sent('https://one.example/functions/x')).toEqual({ accept: '*', device: '1' })
  expect(sent('https://one.example/other')).toEqual({ accept: '*' })
  expect(sent('https://two.example/x')).toEqual({ accept: '*', device: '2' })
})
