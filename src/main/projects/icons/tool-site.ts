import { join } from 'node:path'
import { asObject, parseJson, textOr } from '../../../shared/util/json.ts'
import { readInside } from '../files/read-inside.ts'

const MANIFEST_MAX_BYTES = 256_000
const ADDRESS_MAX = 2048
const PACKAGE_NAME = /^(?:@[a-z\d-~][\w.~-]*\/)?[a-z\d-~][\w.~-]*$/i
const VERSION = /@[\d^~>=<*].*$/s
/** Pages that many projects share, whose icon says nothing. */
const NO_SITE = /^(?:www\.)?(?:github\.com|gitlab\.com|bitbucket\.org|npmjs\.com)$/

/** The address when it can be the site of a project or a tool. */
export function siteAddress(address: unknown): string | null {
  const url = typeof address === 'string' && address.length <= ADDRESS_MAX ? URL.parse(address) : null
  const isSite = url && /^https?:$/.test(url.protocol) && !url.username && !url.password
  return isSite && !NO_SITE.test(url.hostname) ? url.href : null
}

/** The home page that the installed package of a tool names. */
export async function toolSiteFromMetadata(projectPath: string, toolName: string): Promise<string | null> {
  const manifest = async (...path: string[]) => {
    const bytes = await readInside(
      projectPath,
      join(projectPath, ...path, 'package.json'),
      MANIFEST_MAX_BYTES,
    )
    return bytes && asObject(parseJson(bytes.toString()))
  }
  const name = toolName.trim().replace(VERSION, '')
  const project = PACKAGE_NAME.test(name) ? await manifest() : null
  const lists = ['dependencies', 'devDependencies', 'optionalDependencies', 'peerDependencies']
  const declared = lists
    .flatMap((list) => Object.keys(asObject(project?.[list]) ?? {}))
    .find((each) => each.toLowerCase() === name.toLowerCase())
  if (!declared || !PACKAGE_NAME.test(declared)) return null
  const tool = await manifest('node_modules', declared)
  return tool?.name === declared ? siteAddress(textOr(tool.homepage, '')) : null
}
