import { coerce, satisfies, validRange } from 'semver'
import { asObject } from '../../../../shared/util/json.ts'
import { readProjectJson } from '../tasks/package-manager.ts'

/** Undefined when the version or the range can't be read. */
export function satisfiesRange(version: string, range: string): boolean | undefined {
  const installed = /\d+\.\d+/.test(version) ? coerce(version) : null
  return installed && validRange(range) !== null ? satisfies(installed, range) : undefined
}

/** Names the versions that the project needs and that this computer has not. Empty when all fit. */
export function enginesMismatch(
  root: string,
  versions: Readonly<Record<string, string | undefined>>,
): string {
  const engines = Object.entries(asObject(readProjectJson(root, 'package.json').engines) ?? {})
  const misses = engines.flatMap(([tool, range]) => {
    const installed = versions[tool]
    return installed && typeof range === 'string' && satisfiesRange(installed, range) === false
      ? [`${tool} ${range} (this Mac has ${tool} ${installed})`]
      : []
  })
  return misses.length > 0
    ? `This project's package.json engines field needs ${misses.join(' and ')}. A build or install error may come from that version mismatch: say so, and use a matching version (nvm, volta, fnm or the project's .nvmrc) when one is installed.`
    : ''
}
