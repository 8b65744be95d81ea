import { extname } from 'node:path'
import type { Call } from '../context.ts'
import { expandGlob } from '../places/glob.ts'
import { GLOB, resolvePath, scriptText } from '../places/place.ts'
import { quoteArg } from '../shell/word.ts'
import { allow, type Verdict } from '../verdict.ts'
import { quotedTexts } from '../walk/reach.ts'
import { isInProject, staysInside } from './table.ts'

/** They tell other programs than those of this computer what to do, as for a cluster. */
const SETTINGS = /^\.(?:ya?ml|json|toml|tf|env|conf|cfg|ini)$/
const NAMES_PLACE = /^[a-z][\w+.-]*:\/\/|^[\w.-]+@[\w.-]+|^[\w.-]+:[^\d]/i
export const ON_THIS_COMPUTER = /^(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?(?:[/?]|$)/i

/** Whether every address in a text is one of this computer, and there is one. */
export function namesOnlyOwnServers(text: string): boolean {
  const addresses = text.match(/\bhttps?:\/\/[^\s"'`<>)]+/gi) ?? []
  // Code may add the port, as in "'http://127.0.0.1:' + port".
  return (
    addresses.length > 0 && addresses.every((address) => ON_THIS_COMPUTER.test(address.replace(/:$/, '')))
  )
}

/**
 * The verdict for a program without a rule that a task runs on a file of its own, or on its own server, as in
 * "exiftool a.jpg"; undefined when its command names neither, or another place too.
 */
export function worksOnOwnFiles(call: Call): Verdict | undefined {
  const { args, original, context } = call
  if (context.sourcePath === undefined || context.readOnly) return undefined
  const texts = args.flatMap((arg) => [arg, ...quotedTexts(arg)])
  const named = texts.flatMap((text) => {
    const path = GLOB.test(text) && resolvePath(text, call)
    return (path && expandGlob(path, context.disk)) || text
  })
  const files = named.filter((text) => {
    const path = resolvePath(text, call) ?? ''
    return (
      !SETTINGS.test(extname(text)) &&
      context.disk.exists(path) &&
      !context.disk.isFolder(path) &&
      isInProject(text, call)
    )
  })
  const staysHere =
    texts.every((text) => !NAMES_PLACE.test(text) || ON_THIS_COMPUTER.test(text)) &&
    staysInside(texts, call).verdict === 'allow'
  // An earlier command of the line may still make the files that a pattern matches.
  const isPattern = (text: string) => /\*\.\w+$/.test(text) && isInProject(text, call)
  const isKnown = files.length > 0 || texts.some((text) => ON_THIS_COMPUTER.test(text) || isPattern(text))
  if (!isKnown || !staysHere || call.prose([original, ...args.map(quoteArg)].join(' ')).verdict !== 'allow')
    return undefined
  // The file may be a script for the program.
  const held = files
    .map((file) => call.prose(scriptText(file, call) ?? ''))
    .find(({ matched }) => matched === 'command')
  return held
    ? { verdict: held.verdict, reason: held.reason, ...(held.blocked && { blocked: true }) }
    : allow()
}
