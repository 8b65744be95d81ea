import type { NamedRow } from '../named-services.ts'

const BOOK_ENTRIES = ['invoice', 'client', 'customer', 'contact', 'estimate', 'quote']

/** Services that Jarn can't connect. It has to know them, or it would look for the user's own data there on the web. */
export const UNCONNECTED_SERVICES: readonly (NamedRow & { creates?: string[] })[] = [
  { id: 'discord', name: 'Discord' },
  { id: 'trello', name: 'Trello' },
  {
    id: 'shopify',
    name: 'Shopify',
    topicWords: ['store', 'shop', 'inventory', 'stock', 'collection', 'discount', 'abandoned checkout'],
  },
  { id: 'xero', name: 'Xero', topicWords: ['profit'], creates: BOOK_ENTRIES },
  { id: 'freshbooks', name: 'FreshBooks', keywords: ['fresh books'], creates: BOOK_ENTRIES },
  {
    id: 'wave',
    name: 'Wave',
    creates: BOOK_ENTRIES,
    everyday: { wave: ['a _', 'the _', 'heat _', '^ _', '_ length', '_ form'] },
  },
  {
    id: 'paddle',
    name: 'Paddle',
    topicWords: ['conversion', 'checkout conversion', 'chargeback', 'churn'],
    everyday: { paddle: ['_ board', '_ ball', '_ tennis', '_ steamer', '_ wheel', '_ shifter'] },
  },
  {
    id: 'googleplay',
    name: 'Google Play',
    keywords: ['play console', 'play store'],
    topicWords: ['rating', 'installs'],
  },
]
