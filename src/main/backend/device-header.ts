import type { Network } from '../../platform/network.ts'
import { functionAddress } from '../config/function-address.ts'

export const DEVICE_HEADER = 'x-jarn-device'

type AttributedFetch = typeof fetch & { __jarnDevice?: true }

/** Returns the header that identifies this install. Only the backend's functions receive it. */
function deviceHeadersFor(url: string, base: string, deviceId: string): Record<string, string> | undefined {
  return deviceId && url.startsWith(functionAddress(base, '')) ? { [DEVICE_HEADER]: deviceId } : undefined
}

/** Adds the device header to pages' requests to the backend's functions. */
export function installDeviceAttribution(
  network: Pick<Network, 'changeRequestHeaders'>,
  base: string,
  deviceId: () => string,
): void {
  const functions = functionAddress(base, '')
  if (!URL.canParse(functions)) return
  network.changeRequestHeaders(functions, (headers) => {
    const device = deviceHeadersFor(functions, base, deviceId())
    if (!device) return headers
    const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== DEVICE_HEADER)
    return { ...Object.fromEntries(others), ...device }
  })
}

/** Adds the device header to the main process's requests, unless the caller set one. */
export function installMainFetchDeviceAttribution(
  base: string,
  deviceId: () => string,
  target: { fetch: AttributedFetch } = globalThis,
): void {
  const plainFetch = target.fetch
  if (!URL.canParse(functionAddress(base, '')) || plainFetch.__jarnDevice) return

  function withDevice(input: string | URL | Request, init?: RequestInit): RequestInit | undefined {
    try {
      const request = input instanceof Request ? input : undefined
      const device = deviceHeadersFor(request?.url ?? String(input), base, deviceId())
      if (!device) return init
      const headers = new Headers(init?.headers ?? request?.headers)
      for (const [name, value] of Object.entries(device)) if (!headers.has(name)) headers.set(name, value)
      return { ...init, headers }
    } catch {
      // The request is sent without the header rather than failing.
      return init
    }
  }
  const attributedFetch: AttributedFetch = (input, init) => plainFetch(input, withDevice(input, init))
  attributedFetch.__jarnDevice = true
  target.fetch = attributedFetch
}
