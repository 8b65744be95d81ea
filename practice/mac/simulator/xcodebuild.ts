/*
 * Serves a simulated iPhone's screen over HTTP. Requests that type or tap change two variables in
 * `run`, and the source and screenshot replies are drawn from them. The app in front comes from
 * the device's file, which other processes write, so it is read anew for each drawing.
 */
import { createServer } from 'node:http'
import { homedir } from 'node:os'
import { json } from 'node:stream/consumers'
import sharp from 'sharp'
import { openDevices } from './devices.ts'

const LOOK_EVERY_MS = 500
const SIZE = { width: 393, height: 852 }

/**
 * Numeric references suit both XML and SVG: "<" becomes "&#60;".
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (mark) => `&#${mark.charCodeAt(0)};`)

/** "xcodebuild" for the agent that uses a simulated iPhone: it serves the agent's calls until the device shuts down. */
export async function run(args: string[]): Promise<void> {
  const udid = args.find((arg) => arg.startsWith('id='))?.slice('id='.length) ?? ''
  const devices = openDevices(homedir())
  /** What was typed, and where the screen was touched last. */
  let typed = ''
  let touched = { x: 0, y: 0 }

  // Uses `||` because a new device has an empty `front`; a device that is gone also falls back to
  // the home screen.
  const front = () => devices.read(udid)?.front || 'com.apple.springboard'
  const source = () =>
    `<XCUIElementTypeApplication name="${front()}" width="${SIZE.width}" height="${SIZE.height}"><XCUIElementTypeTextField value="${escaped(typed)}" x="20" y="100" width="353" height="40"/></XCUIElementTypeApplication>`
  async function screenshot(): Promise<string> {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${SIZE.width}" height="${SIZE.height}"><rect width="100%" height="100%" fill="#f2f2f7"/><text x="20" y="80" font-size="20">${escaped(front())}</text><text x="20" y="130" font-size="18">${escaped(typed)}</text><circle cx="${touched.x}" cy="${touched.y}" r="12" fill="#0a84ff"/></svg>`
    return (await sharp(Buffer.from(drawing)).png().toBuffer()).toString('base64')
  }

  const server = createServer(async (request, response) => {
    // "/session/practice/source" and "/source" both become "/source", while "/session" stays as it
    // is.
    const path = request.url!.replace(/^\/session\/practice/, '')
    const body =
      request.method === 'POST' ? ((await json(request)) as { value?: string[]; x?: number; y?: number }) : {}
    if (path === '/wda/keys') typed += body.value!.join('')
    if (path === '/wda/tap') touched = { x: body.x!, y: body.y! }
    // The replies are functions, so a screenshot is rendered just when asked for. Typing and
    // tapping have no entry and answer with null.
    const replies: Record<string, () => unknown> = {
      '/status': () => ({ ready: true }),
      '/session': () => ({ sessionId: 'practice', capabilities: {} }),
      '/source': source,
      '/screenshot': screenshot,
      '/window/rect': () => ({ x: 0, y: 0, ...SIZE }),
    }
    response.setHeader('content-type', 'application/json')
    response.end(JSON.stringify({ value: (await replies[path]?.()) ?? null }))
  })
  server.listen(Number(process.env.USE_PORT), process.env.USE_IP)
  await new Promise<void>((ended) => {
    // A deleted device reads as undefined, which ends the wait just as a shutdown does.
    setInterval(() => devices.read(udid)?.state !== 'Booted' && ended(), LOOK_EVERY_MS)
  })
}
