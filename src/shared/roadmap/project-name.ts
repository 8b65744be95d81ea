/** The name by which people know a project: its key without the owner, "local:" or "idea:". */
export const projectName = (key: string): string =>
  /^(?:local|idea):(.*)$/.exec(key)?.[1] ?? key.split('/').at(-1)!
