import type { AtlasCommand } from '../../../../shared/atlas/document.ts'

const CALL = /^([\p{L}_.][\p{L}\p{N}_.]*)\(\s*\)$/u

/** Other ways to write a command's name: "len" for "len()", "a" and "b" for "a / b". */
export function lookupForms(name: string): string[] {
  const forms = name.split(' / ').flatMap((part) => {
    const form = part.trim()
    return [form, CALL.exec(form)?.[1] ?? '']
  })
  return [...new Set(forms)].filter((form) => form && form !== name)
}

/** The command with the lookup forms of its names among its aliases. */
export function withLookupForms(command: AtlasCommand): AtlasCommand {
  const { name, aliases = [] } = command
  const names = [name, ...aliases]
  const forms = names.flatMap(lookupForms)
  if (forms.length === 0) return command
  const taken = new Set(names.map((each) => each.toLowerCase()))
  const added = forms.filter((form) => {
    const key = form.toLowerCase()
    return !taken.has(key) && taken.add(key)
  })
  return added.length > 0 ? { ...command, aliases: [...aliases, ...added] } : command
}
