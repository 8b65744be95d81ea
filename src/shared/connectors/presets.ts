import type { ConnectorGroup } from './groups.ts'

/** A server that is added like the user's own ones, and set up with the user's own app at the service. */
export interface CustomServerPreset {
  id: string
  name: string
  icon: string
  url: string
  group: ConnectorGroup
  capability: string
  clientIdLabel: string
  clientIdHelp: string
  scopeSets: { read: string[]; write: string[] }
}

export const CUSTOM_SERVER_PRESETS: readonly CustomServerPreset[] = [
  {
    id: 'meta-ads',
    name: 'Meta Ads',
    icon: 'mcp',
    url: 'https://mcp.facebook.com/ads',
    group: 'marketing',
    capability: 'Campaigns, ad sets and results',
    clientIdLabel: 'Your Meta app ID',
    clientIdHelp:
      'Meta Ads needs your own Meta app. In Meta for Developers, create an app, add the use case "Create & manage ads with ads MCP server", and add http://127.0.0.1:47824/callback as a redirect URL. Then paste the app ID here.',
    scopeSets: {
      read: ['ads_read', 'ads_mcp_management', 'pages_show_list'],
      write: ['ads_management', 'business_management', 'pages_manage_ads', 'catalog_management'],
    },
  },
]
