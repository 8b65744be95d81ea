/*
 * Checks that everyday requests bring up the right tool when four services are connected at once.
 * The services' own tool lists are turned into the shape that `hotTools` ranks, so changed names
 * or descriptions can change the outcome here. Each row gives a request and the tool that must be
 * offered for it.
 */
import { expect, it } from 'vitest'
import { CONNECTOR_CATALOG } from '../../../shared/connectors/catalog/catalog.ts'
import type { ConnectorTool } from '../contract/tool.ts'
import { hotTools } from '../tools/choice/hot-tools.ts'
import { LEMONSQUEEZY_TOOLS } from './finance/lemon-squeezy.ts'
import { GOOGLE_TOOLS } from './google/google-session.ts'
import { MICROSOFT_TOOLS } from './microsoft/graph-session.ts'
import { VERCEL_TOOLS } from './vercel/vercel-session.ts'

const CONNECTED = {
  google: GOOGLE_TOOLS,
  microsoft: MICROSOFT_TOOLS,
  vercel: VERCEL_TOOLS,
  lemonsqueezy: LEMONSQUEEZY_TOOLS,
}
/**
 * The service is put before the tool's name, so `teams_list_chats` becomes
 * `microsoft_teams_list_chats`, the form used in the table. A tool without a `readOnlyHint` counts
 * as one that writes.
 */
const TOOLS = Object.entries(CONNECTED).flatMap(([service, tools]) =>
  tools.map(
    ({ listed: { name, description = '', inputSchema, annotations } }): ConnectorTool => ({
      name: `${service}_${name}`,
      service,
      connectionId: service,
      mcpName: name,
      description,
      inputSchema,
      write: !annotations?.readOnlyHint,
      descriptionHash: 'ours',
      descriptionChanged: false,
    }),
  ),
)
const catalog = CONNECTOR_CATALOG.filter(({ id }) => Object.hasOwn(CONNECTED, id))

it.each([
  ['any new emails?', 'microsoft_outlook_search_mail'],
  ['what did Mara write me', 'microsoft_outlook_search_mail'],
  ['when is the invoice due that Ben sent', 'microsoft_outlook_search_mail'],
  ["draft a reply to Mara saying I'll be there", 'microsoft_outlook_create_draft'],
  ['compose a mail to ben@example.com', 'microsoft_outlook_create_draft'],
  ['any unread chat messages', 'microsoft_teams_list_chats'],
  ["tell the harbour chat I'm on my way", 'microsoft_teams_send_chat_message'],
  ["where's the lease contract", 'microsoft_onedrive_search_files'],
  ['summarize the offsite document', 'google_read_doc'],
  ['how much did we spend on ropes according to the sheet', 'google_read_sheet'],
  ['start a new doc for the offsite', 'google_create_doc'],
  ["how's the traffic on harbour-site", 'vercel_web_analytics'],
  ['how much did I earn this month', 'lemonsqueezy_stores'],
])('offers for "%s" %s among the first tools', (ask, tool) => {
  // With nothing in `recent`, earlier use can't help a tool. Its place among the three doesn't
  // matter.
  expect(hotTools(ask, TOOLS, { catalog, recent: [] }, 3)).toContain(tool)
})
