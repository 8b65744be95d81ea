import { expect, test, vi } from 'vitest'
import { devRendererUrl } from './dev-renderer.ts'

test('loads pages from a development server only on loopback and in a development build', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const of = (address: string | undefined, packaged = false) =>
    devRendererUrl({ JARN_RENDERER_URL: address }, packaged)
  expect(of(undefined)).toBeNull()
  expect(of('')).toBeNull()
  expect(of(' http://LOCALHOST:5173// ')).toBe('http://LOCALHOST:5173')
  expect(of('https://[::1]:5173')).toBe('https://[::1]:5173')
  expect(warn).not.toHaveBeenCalled()
  for (const address of [
    'http://example.com',
    'http://localhost.example.com',
    'http://user@localhost:5173',
    'ws://localhost:5173',
    'localhost:5173',
  ])
    expect(of(address)).toBeNull()
  expect(of('http://localhost:5173', true)).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()
})
