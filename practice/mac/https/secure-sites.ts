import { once } from 'node:events'
import { createServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { PRACTICE_CLIENTS } from '../../service/vendors/clients.ts'
import { PUBLIC_NAMES } from '../apps/site-names.ts'
import { serveSite } from '../apps/sites.ts'
import { createAuthority } from './authority.ts'
import { createDocsHost } from './docs-host.ts'
import { createOtherHosts } from './other-hosts.ts'
import { searchHosts } from './search-hosts.ts'
import { createTrackerHosts } from './tracker-host.ts'
import { createVendorHosts } from './vendor-hosts.ts'

const LOCAL_NAMES = ['127.0.0.1', '::1', 'localhost', '*.localhost']

/** Serves the practice sites under their https names, which only this world's Chromium and Jarn resolve and trust. */
export async function serveSecureSites(folder: string) {
  const docs = createDocsHost()
  const others = createOtherHosts()
  const vendors = createVendorHosts()
  const hosts = [docs, others, vendors, ...createTrackerHosts(folder)]
  const names = [...Object.values(PUBLIC_NAMES), ...hosts.flatMap((each) => each.names)]
  const authority = createAuthority(folder)
  // Long, because a request fails when the server closes its idle connection just then.
  const server = createServer({ keepAliveTimeout: 600_000 }, (request, response) => {
    const serves = [serveSite, searchHosts.serve, ...hosts.map((each) => each.serve)]
    const isServed = serves.some((serve) => serve(request, response))
    if (!isServed) response.writeHead(404).end('There is no such site.')
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const chromiumArguments = (resolved: readonly string[]) => {
    const rules = [
      ...resolved.map((name) => `MAP ${name}:443 127.0.0.1:${port}`),
      'MAP * ~NOTFOUND',
      ...LOCAL_NAMES.map((name) => `EXCLUDE ${name}`),
    ]
    return [
      `--host-resolver-rules=${rules.join(', ')}`,
      `--ignore-certificate-errors-spki-list=${authority.keyHash}`,
      // A proxy would resolve names in Chromium's place.
      '--no-proxy-server',
    ]
  }
  return {
    /** Node reads the authority's certificate at its start, so Jarn must be launched afterwards. */
    certifyAuthority: authority.certify,
    /** No site answers before. */
    certifySites: async () =>
      server.setSecureContext(await authority.issue([...names, ...searchHosts.names])),
    chromiumArguments: chromiumArguments(names),
    /** For the browser of Jarn's own. */
    jarnBrowserArguments: chromiumArguments([...names, ...searchHosts.names]),
    jarnEnvironment: {
      NODE_EXTRA_CA_CERTS: authority.certificateFile,
      JARN_PRACTICE_NAMES: names.join(','),
      JARN_PRACTICE_HTTPS_PORT: String(port),
      JARN_CONNECTOR_CLIENTS: PRACTICE_CLIENTS,
    },
  }
}
