/*
 * Checks the page helpers without a gate: which addresses count as credential pages, how a
 * navigation is refused or normalized, and which facts a password field gives away.
 */
import { expect, it } from 'vitest'
import { controlFactsForNode } from './bridge-nodes.ts'
import { isCredentialDomainOrPage } from './credential-pages.ts'
import { validateNavigationUrl } from './navigation.ts'

// The encoded "%6Cogin" must be read as "login", while a local server may have a login page.
it.each([
  ['https://vault.bitwarden.com/', true],
  ['https://shop.example/%6Cogin', true],
  ['https://code.example/settings/tokens/new', true],
  ['https://blog.example/security/news', false],
  ['http://localhost:3000/login', false],
])('tells whether %s is a credential page', (url, expected) => {
  expect(isCredentialDomainOrPage(url)).toBe(expected)
})

it.each([
  ['javascript:alert(1)', { why: 'unsafe_url_scheme' }],
  ['https://ann@shop.example', { why: 'credentialed_url' }],
  [' https://Shop.example./a ', { ok: true, host: 'shop.example' }],
])('checks a navigation to %s', (url, expected) => {
  expect(validateNavigationUrl(url)).toMatchObject(expected)
})

it("leaves a password field's value out of its facts", () => {
  // toEqual compares the whole object, so a value that slipped into the facts would fail the test.
  expect(controlFactsForNode({ role: 'textbox', type: 'password', value: 'hunter2' })).toEqual({
    role: 'AXSecureTextField',
    in_field: 'secure',
  })
})
