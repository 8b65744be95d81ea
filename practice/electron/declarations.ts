import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

export interface Member {
  /** Absent for a member of every system. */
  systems?: string[]
  /** Whether it can be called only before or only after the application is ready. */
  ready?: 'before' | 'after'
  /** The types of the parameters, for each overload. */
  overloads: string[][]
}

export interface Declaration {
  parent?: string
  members: Map<string, Member>
  events: Set<string>
}

export interface Declarations {
  /** Classes and interfaces by their names. */
  types: Map<string, Declaration>
  /** The type of each module that the main process can import. */
  modules: Map<string, string>
}

/** The package declares nothing for this method on Windows, but it exists there. */
const ON_EVERY_SYSTEM = 'setVisibleOnAllWorkspaces'

const READY = [
  ['before', /can only be (?:called|used) before (?:app is ready|the `ready`)/],
  ['after', /can only be called after (?:the )?(?:app is ready|`ready`)|must be called after the `ready`/],
  ['after', /cannot be called before the `ready`/],
] as const

/** Returns the types of the parameters. The text begins after the opening bracket. */
function readParameters(text: string): string[] {
  const parts = ['']
  let depth = 0
  for (const character of text.replaceAll('=>', '')) {
    if ('([{<'.includes(character)) depth += 1
    if (')]}>'.includes(character)) depth -= 1
    if (depth < 0) break
    if (character === ',' && depth === 0) parts.push('')
    else parts[parts.length - 1] += character
  }
  return parts.map((part) => part.slice(part.indexOf(':') + 1).trim())
}

/** Reads Electron's own declarations. They are generated, with one line for each member. */
export function readDeclarations(): Declarations {
  const file = createRequire(import.meta.url).resolve('electron/electron.d.ts')
  const types = new Map<string, Declaration>()
  const modules = new Map<string, string>()
  let current: Declaration | undefined
  let comment = ''
  let isMain = false

  function readMember(line: string): void {
    const event = /^ {4}on\(event: '([^']+)'/.exec(line)?.[1]
    if (event) current?.events.add(event)
    const [, name, rest = ''] = /^ {4}(?:static |readonly )*(\w+)\??([(:].*)$/.exec(line) ?? []
    if (!name) return
    const member = current?.members.get(name) ?? { overloads: [] }
    const systems = /@platform ([\w,]+)/.exec(comment)?.[1]?.split(',')
    if (systems && name !== ON_EVERY_SYSTEM) member.systems = systems
    const ready = READY.find(([, words]) => words.test(comment))?.[0]
    if (ready) member.ready = ready
    member.overloads.push(rest.startsWith('(') ? readParameters(rest.slice(1)) : [rest])
    current?.members.set(name, member)
    comment = ''
  }

  for (const line of readFileSync(file, 'utf8').split('\n')) {
    const [, type, parent] = /^ {2}(?:class|interface) (\w+)(?: extends ([\w.]+))?/.exec(line) ?? []
    if (type) {
      current = { ...(parent && { parent }), members: new Map(), events: new Set() }
      types.set(type, current)
    } else if (/^ {2}(}|namespace)/.test(line)) {
      current = undefined
      isMain = /namespace (Common|Main)/.test(line)
    } else if (line === '    /**') comment = ''
    else if (line.startsWith('     * ')) comment += line.slice(6)
    else if (current) readMember(line)
    else if (isMain) {
      const [, constant, of] = /^ {4}const (\w+): (?:typeof )?(\w+);/.exec(line) ?? []
      const name = constant ?? /^ {4}class (\w+)/.exec(line)?.[1]
      if (name) modules.set(name, of ?? name)
    }
  }
  return { types, modules }
}
