import { discard } from '../../../backend/call-frame.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import type { VendorService } from '../../contract/vendor-service.ts'
import { mcpProbe } from '../../sign-in/discovery/mcp-probe.ts'

const NAME = 'Chargebee'
const READING_AGENT = 'data_lookup_agent'
const MAX_KEY_CHARS = 512
const SITE = '(?<site>[a-z\\d][a-z\\d-]{0,62})'
const WHOLE_ADDRESS = new RegExp(
  `^(?:https://)?${SITE}\\.mcp\\.(?:(?<region>eu|au)\\.)?chargebee\\.com(?:/(?<agent>[a-z\\d_-]{1,64}))?$`,
)
const SITE_ONLY = new RegExp(`^(?:https://)?${SITE}(?:\\.chargebee\\.com)?$`)
const NO_SITES = ['app', 'www', 'mcp']

/** The address of a site's MCP server, from the name of the site or an address as the user typed it. */
export function chargebeeAddress(typed: string): string | undefined {
  const text = typed.trim().toLowerCase().replace(/\/+$/, '')
  const {
    site,
    region,
    agent = READING_AGENT,
  } = WHOLE_ADDRESS.exec(text)?.groups ?? SITE_ONLY.exec(text)?.groups ?? {}
  if (!site || NO_SITES.includes(site)) return undefined
  return `https://${site}.mcp.${region ? `${region}.` : ''}chargebee.com/${agent}`
}

const refuse = (message: string) => new ConnectorAuthError(message, 'unsupported')

async function problemOf(response: Response): Promise<ConnectorAuthError | undefined> {
  const { ok, status } = response
  if (ok) return undefined
  if (status === 401 || status === 403) return new ConnectorAuthError('That key did not work.', 'denied')
  if (status === 404) return refuse(`${NAME} did not find that site. Check the site name and its region.`)
  if (status !== 400) return refuse(`${NAME} answered ${status}. Try again in a moment.`)
  const text = await response.text().catch(() => '')
  return refuse(
    /not (?:enabled|available)/i.test(text)
      ? `MCP access is off for that ${NAME} site. An admin turns it on in Settings, Configure Chargebee, Agentic AI, MCP Servers.`
      : `${NAME} did not accept that address.`,
  )
}

/** Checks the pasted key at the site's own MCP server, which then serves the connection. */
export const checkChargebeeKey: NonNullable<VendorService['checkKey']> = async (
  { site = '', key = '' },
  { fetch: send },
) => {
  const endpoint = chargebeeAddress(site)
  if (!endpoint)
    throw refuse('That site name does not look right. Type the part that stands before .chargebee.com.')
  if (/\s/.test(key) || key.length > MAX_KEY_CHARS)
    throw new ConnectorAuthError('That key did not work.', 'token')
  const response = await mcpProbe(send, endpoint, key).catch(() => {
    throw new ConnectorAuthError(`Could not reach ${NAME} to check the key.`, 'timeout')
  })
  const problem = await problemOf(response)
  discard(response)
  if (problem) throw problem
  return { secret: key, endpoint }
}
