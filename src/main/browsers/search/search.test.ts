import { expect, it } from 'vitest'
import { compressed, homeWith } from '../profiles/home.testing.ts'
import { browserEngine } from './browser-engine.ts'
import { searchUrlFor } from './engines.ts'

const GOOGLE = 'https://www.google.com/search?q=a%20%26%20b'

const firefox = (defaultEngineId: string, template = '') => ({
  'Firefox/profiles.ini':
    '[Profile0]\nPath=Profiles/old\nDefault=1\n\n[Install4F96]\nDefault=Profiles/x.default-release\n',
  'Firefox/Profiles/x.default-release/search.json.mozlz4': compressed({
    metaData: { defaultEngineId },
    engines: [
      {
        id: defaultEngineId,
        _urls: [{ template: 'https://suggest.test/{searchTerms}', type: 'application/json' }, { template }],
      },
    ],
  }),
})
const preferences = (url: string) =>
  JSON.stringify({ default_search_provider_data: { template_url_data: { url } } })
const chrome = (last_used: string) => ({
  'Google/Chrome/Local State': JSON.stringify({ profile: { last_used } }),
  'Google/Chrome/Default/Secure Preferences': preferences('https://kagi.com/search?q={searchTerms}&x={y}'),
  'Google/Chrome/Profile 2/Preferences': preferences('https://google.com.evil.test/?q={searchTerms}'),
})

it.each([
  ['Firefox', firefox('ddg-de'), 'https://duckduckgo.com/?q=a%20%26%20b'],
  [
    'Firefox',
    firefox('own', 'https://find.test/?q={searchTerms}&l={language}'),
    'https://find.test/?q=a%20%26%20b&l=',
  ],
  ['Firefox', firefox('own', 'http://find.test/?q={searchTerms}'), GOOGLE],
  ['Google Chrome', chrome('Profile 2'), 'https://google.com.evil.test/?q=a%20%26%20b'],
  ['Google Chrome', chrome('../Chrome/Profile 2'), 'https://kagi.com/search?q=a%20%26%20b'],
  [
    'Microsoft Edge',
    { 'Microsoft Edge/Default/Preferences': '{damaged' },
    'https://www.bing.com/search?q=a%20%26%20b',
  ],
  ['Safari', {}, GOOGLE],
])('searches with the engine of %s (%#)', async (browser, files, url) => {
  expect(searchUrlFor(' a &\nb ', await browserEngine(browser, homeWith(files)), { browser })?.url).toBe(url)
})

it('gives no address without words, and falls back from shopping to the web', () => {
  expect(searchUrlFor(' !! ', null)).toBeNull()
  expect(searchUrlFor('mug', { id: 'kagi' }, { shopping: true })?.url).toBe('https://kagi.com/search?q=mug')
})
