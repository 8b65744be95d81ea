import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { findChromium } from '../../../../practice/mac/chromium/launch.ts'

/** Page titles by their http address. */
type Pages = Record<string, string>

/** A proxy that answers for these pages itself and refuses all others. */
async function servePages(pages: Pages) {
  const server = createServer(({ url = '' }, response) => {
    response.writeHead(url in pages ? 200 : 404, { 'content-type': 'text/html' })
    response.end(`<title>${pages[url]}</title>`)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const close = () => void server.close().closeAllConnections()
  return { port: (server.address() as AddressInfo).port, close }
}

/** Lets real Chromium visit the pages and quit, which leaves its history in the folder's "Default" profile. */
export async function visitInChromium(folder: string, pages: Pages): Promise<void> {
  const proxy = await servePages(pages)
  const browser = await chromium.launchPersistentContext(folder, {
    executablePath: findChromium(process.env),
    proxy: { server: `http://127.0.0.1:${proxy.port}` },
    args: ['--disable-features=HttpsUpgrades'],
  })
  try {
    const page = await browser.newPage()
    for (const url of Object.keys(pages)) await page.goto(url)
  } finally {
    await browser.close()
    proxy.close()
  }
}

/** Starts real Firefox on the pages. Resolves to the function that ends it. */
export async function openInFirefox(profile: string, pages: Pages): Promise<() => Promise<void>> {
  const proxy = await servePages(pages)
  const preferences = {
    'network.proxy.type': 1,
    'network.proxy.http': '127.0.0.1',
    'network.proxy.http_port': proxy.port,
    'network.proxy.ssl': '127.0.0.1',
    'network.proxy.ssl_port': proxy.port,
    'dom.security.https_first': false,
  }
  const lines = Object.entries(preferences).map(
    ([name, value]) => `user_pref("${name}", ${JSON.stringify(value)});`,
  )
  mkdirSync(profile, { recursive: true })
  writeFileSync(join(profile, 'user.js'), lines.join('\n'))
  const child = spawn(
    'firefox-esr',
    ['--headless', '--no-remote', '--profile', profile, ...Object.keys(pages)],
    {
      stdio: 'ignore',
      detached: true,
      env: { ...process.env, HOME: profile },
    },
  )
  return async () => {
    process.kill(-child.pid!, 'SIGKILL')
    await once(child, 'exit')
    proxy.close()
  }
}
