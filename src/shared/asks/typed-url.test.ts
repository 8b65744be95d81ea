import { expect, test } from 'vitest'
import { userTypedUrl } from './typed-url.ts'

test.each([
  ['read https://a.example/x, please', 'https://a.example/x', 'read https://a.example/x, please'],
  ['go to docs dot example.com.', 'https://docs.example.com/', 'go to https://docs.example.com/.'],
])('finds the address in %j', (ask, url, groundedAsk) => {
  expect(userTypedUrl(ask)).toEqual({ url, groundedAsk })
})

test.each([
  'open notes.txt',
  'ask ben.lee@a.example',
  'open ftp://a.example',
  'open https://me:pw@a.example',
  'paste a.example',
])('%j names no address to go to', (ask) => {
  expect(userTypedUrl(ask)).toBeNull()
})
