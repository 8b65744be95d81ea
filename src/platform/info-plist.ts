import { readFile } from 'node:fs/promises'
import type { OperatingSystem } from './operating-system.ts'
import { toolOutput } from './tool-output.ts'

const PLIST_TIMEOUT_MS = 3000
const PLIST_MAX_BYTES = 1024 * 1024
const VALUE_MAX = 200
const PACKED = 'bplist'

const ENTITIES: Record<string, string> = {
  '&lt;': '<',
  '&gt;': '>',
  '&amp;': '&',
  '&quot;': '"',
  '&apos;': "'",
}

/** Whether a property list is in the binary format, which needs the system's tool to convert it. */
const isPacked = (list: Buffer): boolean => list.toString('latin1', 0, PACKED.length) === PACKED

/** What follows a key in a property list; empty when the key isn't there. */
function afterKey(xml: string, key: string): string {
  const element = `<key>${key}</key>`
  const at = xml.indexOf(element)
  return at < 0 ? '' : xml.slice(at + element.length).trimStart()
}

/** The text of a key in a property list; empty when there is none. */
export function plistString(xml: string, key: string): string {
  const value = /^<string>([^<]*)<\/string>/.exec(afterKey(xml, key))?.[1] ?? ''
  return value
    .replace(/&(?:lt|gt|amp|quot|apos);/g, (entity) => ENTITIES[entity]!)
    .trim()
    .slice(0, VALUE_MAX)
}

/** Whether a key is true, in any of the spellings that applications use. */
export const plistFlag = (xml: string, key: string): boolean =>
  /^(?:<true\s*\/>|<string>\s*(?:1|yes|true)\s*<\/string>|<integer>[1-9]\d*<\/integer>)/i.test(
    afterKey(xml, key),
  )

/** Returns an application's Info.plist as XML, or null when it can't be read. */
export async function readInfoPlistXml(
  bundlePath: string,
  os: Pick<OperatingSystem, 'run'>,
): Promise<string | null> {
  const path = `${bundlePath}/Contents/Info.plist`
  const content = await readFile(path).catch(() => null)
  if (!content) return null
  if (!isPacked(content)) return content.toString('utf8')
  const options = { timeoutMs: PLIST_TIMEOUT_MS, maxBytes: PLIST_MAX_BYTES }
  return (await toolOutput(os, '/usr/bin/plutil', ['-convert', 'xml1', '-o', '-', path], options)) || null
}
