/*
 * Lists the built-in services for money, sales, marketing and design as short rows, which
 * `inGroup` expands into catalog entries. A row states only what differs from the defaults:
 * without `icon` the id is used, and without `authModes` the entry gets `cimd` and `dcr`. The id
 * is also put before each name in `hot`, so changing an id changes the names of the tools offered
 * first. The four groups are joined into one list at the end.
 */
import { inGroup } from './row.ts'

/**
 * `hot` holds the server's own names, so `retrieve_balance` becomes `stripe_retrieve_balance`.
 * `listRead.tool` passes through `inGroup` unchanged and therefore needs the prefix written out,
 * as in `stripe_list_invoices`. Rows with `authModes: ['static']` describe in `staticKey` what the
 * user has to paste: mostly one key, but four `fields` for App Store Connect, of which only the
 * private key is marked secret. That row also sets its own `icon`, which replaces the id, and its
 * `names` become `keywords`. A service with `noWrites` must list no changes in its guide, which
 * the catalog test checks.
 */
const MONEY = inGroup('money', [
  {
    id: 'stripe',
    name: 'Stripe',
    endpoint: 'https://mcp.stripe.com',
    hot: 'retrieve_balance list_payment_intents list_customers list_invoices list_subscriptions',
    topics: 'payment, revenue, balance, subscription, customer, invoice, refund, payout, mrr',
    // Everything in the account is the user's own.
    listRead: { tool: 'stripe_list_invoices', nouns: ['invoice'], mine: {}, pageSize: 100 },
  },
  {
    id: 'paypal',
    name: 'PayPal',
    endpoint: 'https://mcp.paypal.com/mcp',
    hot: 'list_transactions list_invoices list_disputes',
    topics: 'payment, balance, transaction, invoice, payout, dispute, refund',
  },
  {
    id: 'square',
    name: 'Square',
    endpoint: 'https://mcp.squareup.com/mcp',
    readCalls: { make_api_request: { methodArg: 'method' } },
    hot: 'get_service_info make_api_request',
    topics: 'payment, sale, order, catalog, inventory, booking, invoice, refund',
  },
  {
    id: 'polar',
    name: 'Polar',
    endpoint: 'https://mcp.polar.sh/mcp/polar-mcp',
    topics: 'order, subscription, customer, product, checkout, license key, benefit, mrr',
  },
  {
    id: 'lemonsqueezy',
    name: 'Lemon Squeezy',
    endpoint: 'https://api.lemonsqueezy.com/v1',
    authModes: ['static'],
    staticKey: {
      label: 'API key',
      help: 'Create an API key in the settings of Lemon Squeezy, and paste it here.',
      verifyUrl: 'https://api.lemonsqueezy.com/v1/stores',
      keyPageUrl: 'https://app.lemonsqueezy.com/settings/api',
    },
    noWrites: true,
    topics: 'order, sale, revenue, subscription, customer, mrr',
  },
  {
    id: 'gumroad',
    name: 'Gumroad',
    endpoint: 'https://api.gumroad.com/v2',
    authModes: ['static'],
    staticKey: {
      label: 'Access token',
      help: 'In Gumroad, open Settings, Advanced, create an application and generate an access token for it.',
      verifyUrl: 'https://api.gumroad.com/v2/products',
    },
    noWrites: true,
    topics: 'sale, product, subscriber, revenue',
  },
  {
    id: 'revenuecat',
    name: 'RevenueCat',
    endpoint: 'https://mcp.revenuecat.ai/mcp',
    authModes: ['static'],
    staticKey: {
      label: 'Secret API key',
      help: 'Create a secret API key in the settings of your RevenueCat project, and paste it here.',
      placeholder: 'sk_…',
      mcp: true,
    },
    topics: 'mrr, subscription, subscriber, trial, churn, entitlement, offering, paywall',
  },
  {
    id: 'appstoreconnect',
    name: 'App Store Connect',
    icon: 'appstore',
    endpoint: 'https://api.appstoreconnect.apple.com',
    authModes: ['static'],
    staticKey: {
      label: 'Team key',
      help: 'In App Store Connect, open Users and Access, Integrations, and create a team key that may read sales reports.',
      fields: [
        { id: 'issuerId', label: 'Issuer ID' },
        { id: 'keyId', label: 'Key ID' },
        { id: 'vendorNumber', label: 'Vendor number' },
        { id: 'privateKey', label: 'Private key (.p8)', secret: true, multiline: true },
      ],
    },
    noWrites: true,
    topics: 'app sales, downloads, proceeds, subscriptions',
    names: 'app store',
  },
  {
    id: 'wise',
    name: 'Wise',
    endpoint: 'https://api.wise.com',
    authModes: ['static'],
    staticKey: {
      label: 'API token',
      help: 'With a business account, open Your Account, Integrations and Tools, API tokens on wise.com.',
      verifyUrl: 'https://api.wise.com/v2/profiles',
    },
    noWrites: true,
    topics: 'balance, transfer, exchange rate, currency',
  },
  {
    id: 'quickbooks',
    name: 'QuickBooks',
    endpoint: 'https://quickbooks.api.intuit.com',
    authModes: ['registered'],
    tokenExchange: 'jarn-edge',
    authServer: 'https://oauth.platform.intuit.com/op/v1',
    pinnedSignIn: {
      issuer: 'https://oauth.platform.intuit.com/op/v1',
      authorizationEndpoint: 'https://appcenter.intuit.com/connect/oauth2',
      tokenEndpoint: 'https://oauth.platform.intuit.com/oauth2/v1/tokens/bearer',
      revocationEndpoint: 'https://developer.api.intuit.com/v2/oauth2/tokens/revoke',
    },
    scopeSets: { read: ['com.intuit.quickbooks.accounting'], write: [] },
    noWrites: true,
    topics: 'invoice, bill, expense, profit, cash flow, accounting',
  },
  {
    id: 'mercury',
    name: 'Mercury',
    endpoint: 'https://mcp.mercury.com/mcp',
    hot: 'getaccounts listtransactions',
    topics: 'balance, account, transaction, card, statement, cash, runway',
  },
  {
    id: 'brex',
    name: 'Brex',
    endpoint: 'https://api.brex.com/mcp',
    hot: 'list_expenses list_cards list_my_limits',
    topics: 'expense, card, spend, receipt, vendor, budget, trip',
  },
  {
    id: 'ramp',
    name: 'Ramp',
    endpoint: 'https://ramp-mcp-remote.ramp.com/mcp',
    hot: 'get_transactions get_bills_for_approval get_reimbursements_for_approval',
    topics: 'expense, card, bill, reimbursement, vendor, spend',
  },
])

/**
 * HubSpot and Close set `authModes` to `registered` alone. The row is spread after the defaults,
 * so this replaces `cimd` and `dcr` and does not add to them; neither service can then fall back
 * on a client that needs no registration. Attio and Intercom leave the field out and keep both
 * defaults. `hot` is split at blanks and `topics` at commas, so a comma in `hot` would end up as
 * part of a tool name.
 */
const SALES = inGroup('sales', [
  {
    id: 'hubspot',
    name: 'HubSpot',
    endpoint: 'https://mcp.hubspot.com',
    authModes: ['registered'],
    tokenExchange: 'jarn-edge',
    hot: 'search_crm_objects get_crm_objects manage_crm_objects',
    topics: 'deal, contact, company, ticket, lead, pipeline, crm',
  },
  {
    id: 'attio',
    name: 'Attio',
    endpoint: 'https://mcp.attio.com/mcp',
    hot: 'search_records list_records get_records_by_ids create_record',
    topics: 'company, person, deal, list, note, crm',
  },
  {
    id: 'close',
    name: 'Close',
    endpoint: 'https://mcp.close.com/mcp',
    authModes: ['registered'],
    hot: 'lead_search fetch_lead find_opportunities',
    topics: 'lead, deal, opportunity, call, crm',
  },
  {
    id: 'intercom',
    name: 'Intercom',
    endpoint: 'https://mcp.intercom.com/mcp',
    hot: 'search search_conversations get_conversation',
    topics: 'conversation, ticket, customer, contact, support',
  },
])

/**
 * The prefix is added even when the server's names carry one of their own: `cio_prime` becomes
 * `customerio_cio_prime`. Klaviyo, Typeform and Zapier have no `hot`, for which `listed` gives an
 * empty list, so no tool of theirs is named to be offered first. Customer.io asks for different
 * scopes for reading and writing, and Zapier replaces the default sign-in with a pasted key.
 */
const MARKETING = inGroup('marketing', [
  {
    id: 'klaviyo',
    name: 'Klaviyo',
    endpoint: 'https://mcp.klaviyo.com/mcp',
    topics: 'campaign, flow, segment, list, email, profile',
  },
  {
    id: 'customerio',
    name: 'Customer.io',
    endpoint: 'https://mcp.customer.io/mcp',
    scopeSets: { read: ['read'], write: ['write'] },
    hot: 'cio_prime cio_read_api',
    topics: 'campaign, segment, message, newsletter, people, broadcast',
  },
  {
    id: 'typeform',
    name: 'Typeform',
    endpoint: 'https://api.typeform.com/mcp',
    topics: 'form, survey, response, answer',
  },
  {
    id: 'zapier',
    name: 'Zapier',
    endpoint: 'https://mcp.zapier.com/api/mcp/mcp',
    authModes: ['static'],
    staticKey: {
      label: 'Key',
      help: 'Switch on the actions that Jarn may use in Zapier MCP, and paste its key here.',
      mcp: true,
    },
    topics: 'zap, automation, workflow',
  },
])

/**
 * `awaitingVendorAllowlist` makes `connectUnavailable` give a reason even for a service with
 * `dcr`, as the catalog test shows, so Figma stays listed but can't be connected while the flag is
 * set. Topics may hold blanks, since they are split at commas only: `brand kit` and `blog post`
 * each stay one topic. Names in `hot` are in lower case, as in `listwixsites`, which becomes
 * `wix_listwixsites`.
 */
const DESIGN = inGroup('design', [
  {
    id: 'figma',
    name: 'Figma',
    endpoint: 'https://mcp.figma.com/mcp',
    awaitingVendorAllowlist: true,
    topics: 'design, frame, component, prototype, file, figjam',
  },
  {
    id: 'canva',
    name: 'Canva',
    endpoint: 'https://mcp.canva.com/mcp',
    hot: 'search_designs get_design_content export_design generate_design',
    topics: 'design, presentation, poster, template, brand kit, deck',
  },
  {
    id: 'cloudinary',
    name: 'Cloudinary',
    endpoint: 'https://asset-management.mcp.cloudinary.com/mcp',
    hot: 'search_assets list_files upload_asset',
    topics: 'image, video, asset, upload, transformation',
  },
  {
    id: 'webflow',
    name: 'Webflow',
    endpoint: 'https://mcp.webflow.com/mcp',
    hot: 'data_sites_tool data_pages_tool data_cms_tool',
    topics: 'site, page, cms, collection, blog post, publish',
  },
  {
    id: 'wix',
    name: 'Wix',
    endpoint: 'https://mcp.wix.com/mcp',
    hot: 'listwixsites getsitecontext executewixapi',
    topics: 'site, page, store, booking',
  },
])

/**
 * Each entry already carries its group, so joining the lists loses nothing. The order of the
 * groups, and of the rows within them, is kept.
 */
export const BUSINESS = [...MONEY, ...SALES, ...MARKETING, ...DESIGN]
