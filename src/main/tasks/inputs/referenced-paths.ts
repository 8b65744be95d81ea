import { isAbsolute, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { attempt } from '../../../shared/util/attempt.ts'
import { urlDecoded } from '../../../shared/util/url-decoded.ts'

/** Values in quotes, in "url(…)", and of attributes without quotes. */
const VALUES =
  /"([^"\n]{1,2000})"|'([^'\n]{1,2000})'|`([^`\n]{1,2000})`|url\(\s*([^'")\s][^)\n]{0,2000})\)|=([^\s"'=<>]{1,2000})/g
const SCHEME = /^(?:[a-z][a-z\d+.-]*:|\/\/)/i

function localPath(value: string, folder: string): string | undefined {
  const address = value.trim().replace(/[?#].*$/s, '')
  if (!address) return undefined
  if (/^file:/i.test(address))
    return attempt(() => fileURLToPath(address.replace(/^file:\/\/localhost\//i, 'file:///')))
  // On Windows, a drive looks like a scheme.
  if (SCHEME.test(address) && !isAbsolute(address)) return undefined
  return address.startsWith('//') ? undefined : resolve(folder, urlDecoded(address))
}

/** The local files that a page, style sheet or script names. */
export function referencedPaths(text: string, folder: string): Set<string> {
  const paths = [...text.matchAll(VALUES)].map(([, ...groups]) =>
    localPath(groups.find((group) => group !== undefined) ?? '', folder),
  )
  return new Set(paths.filter((path) => path !== undefined))
}
