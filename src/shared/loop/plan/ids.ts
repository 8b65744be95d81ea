export const isStepId = (id: string): boolean => /^[a-z][a-z0-9_]{0,15}$/.test(id)

/** The id of a window, tab or session in the Situation. */
export const isHandleId = (id: string): boolean => /^[wts]\d+$/.test(id)

/** The id of a saved output: "a-", the start of the ask id, and a running number. */
export const isArtifactId = (id: string): boolean => /^a-[\w-]{1,6}-\d+$/.test(id)

/** The id of something in the user's world, such as "repo:acme/site". */
export const isWorldId = (id: string): boolean =>
  /^(?:repo|project|link|ws|person|app|acct|site|tool):\S/i.test(id)

export const isFilePath = (text: string): boolean => /^(?:~(?:$|[/\\])|\/|[a-z]:[/\\]|\\\\)/i.test(text)

/** An address with a scheme and a host, or a mail or phone link. */
export const isUrl = (text: string): boolean => /^(?:[a-z][a-z0-9+.-]*:\/\/|mailto:|tel:)\S+$/i.test(text)

export const isWebLink = (text: string): boolean => /^https?:\/\/\S+$/i.test(text)

export const isEmailAddress = (text: string): boolean => /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)+$/.test(text)

/** Returns `base` if it is free, otherwise its first 11 characters with the lowest free number from 2 on. */
export function freeStepId(base: string, taken: ReadonlySet<string>): string {
  let id = base
  for (let number = 2; taken.has(id); number++) id = `${base.slice(0, 11)}${number}`
  return id
}
