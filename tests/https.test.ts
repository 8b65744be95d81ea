/*
 * Checks that the practice sites open over https, both in the browser and through
 * `createWorldNetwork` in a separate Node process. For the second route, the names, port and
 * certificate authority come out of the environment of the running processes, go into a small
 * script, and the script's printed output is compared.
 */
import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it } from 'vitest'
import { projectRoot } from '../scripts/prepare.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()

/** Empty when the process has ended meanwhile, as a helper's may at any time. */
function environmentOf(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/environ`, 'utf8')
  } catch {
    return ''
  }
}

/** Fetches through the platform in a process with Jarn's network settings. Returns the page or the error's code. */
async function fetchAsJarn(address: string, { trusts = true } = {}): Promise<string> {
  const pairs = jarn.running().flatMap((pid) => environmentOf(pid).split('\0'))
  // The `=` in the prefix stops a longer name that merely starts the same from matching, and
  // slicing by length keeps any `=` inside the value. The first process that has the setting wins;
  // if none has it, this throws.
  const setting = (name: string) => pairs.find((pair) => pair.startsWith(`${name}=`))!.slice(name.length + 1)
  const sites = {
    names: setting('JARN_PRACTICE_NAMES').split(','),
    port: Number(setting('JARN_PRACTICE_HTTPS_PORT')),
  }
  // `fetch` wraps a network failure in a general error, so the telling code is on its `cause`. The
  // explicit exit keeps an open connection from holding the process up.
  const script = `
    const { createWorldNetwork } = await import(${JSON.stringify(join(projectRoot, 'src/platform/chromium/world-network.ts'))})
    const reply = createWorldNetwork(${JSON.stringify(sites)}).fetch(${JSON.stringify(address)})
    console.log(await reply.then((page) => page.text(), (error) => error.cause.code))
    process.exit()`
  // This object replaces the whole environment of the child. Node reads the extra authority only
  // at start-up, so each case needs a process of its own.
  const env = trusts ? { NODE_EXTRA_CA_CERTS: setting('NODE_EXTRA_CA_CERTS') } : {}
  return (await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { env })).stdout
}

it('opens the shop in the browser under its https name', async () => {
  await jarn.browse('larkspur-goods.com')
  const script = `document.querySelector('[data-app=Browser] iframe:not([hidden])')?.title`
  await soon(() => jarn.person.call('run', { script })).toContain('Larkspur')
})

it("is trusted only with the world's authority, and resolves no other name", async () => {
  expect(await fetchAsJarn('https://practice-start.net/')).toContain('href="https://larkspur-goods.com/"')
  expect(await fetchAsJarn('https://practice-start.net/', { trusts: false })).toContain(
    'SELF_SIGNED_CERT_IN_CHAIN',
  )
  expect(await fetchAsJarn('https://example.com/')).toContain('ENOTFOUND')
})
