import { expect, test } from 'vitest'
import { sanitizeWorkspaceUrl } from './address.ts'

test.each([
  [' https://example.org/a?page=2#part ', 'https://example.org/a?page=2'],
  ['https://example.org/?access_token=x&view=all&X-Amz-Signature=y&code=z', 'https://example.org/?view=all'],
  ['https://example.org/?session_id=x&code=y&id=1', 'https://example.org/?id=1'],
  ['https://robin:pass@example.org/', ''],
  ['file:///Users/robin/a.html', ''],
  ['example.org', ''],
  [`https://example.org/${'x'.repeat(280)}`, `https://example.org/${'x'.repeat(280)}`],
  [`https://example.org/${'x'.repeat(281)}`, ''],
])('sanitises the address %s to "%s"', (address, kept) => {
  expect(sanitizeWorkspaceUrl(address)).toBe(kept)
})
