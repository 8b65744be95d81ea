export type CommandVerdict = 'allow' | 'ask' | 'refuse'

/** Marks an allowed command as one of a task's standard repair steps. */
export interface CommandRemediation {
  kind: 'install' | 'clean' | 'migration' | 'native-build' | 'simulator'
  key: string
}

/** A file that a line writes to, or copies, moves or links from another place. */
export interface ChangedFile {
  path: string
  /** It is new or belongs to a project, so the user's order for the line covers it too. */
  isCovered?: true
  from?: { path: string; isMoved: boolean; beside: readonly string[] }
}

export interface Verdict {
  verdict: CommandVerdict
  /** Completes a sentence whose subject is the command. Empty for an allow. */
  reason: string
  /** While a task's approvals hold this key, the command runs without a question. */
  grant?: string
  /** The line only stops these programs, such as "“yes” (7668)". */
  stops?: string
  /** The command touches a blocked folder, so no approval lets it run. */
  blocked?: true
  remediation?: CommandRemediation
  /** The files that the line writes, copies or moves, as far as it names them. */
  files?: readonly ChangedFile[]
}

export interface CommandDecision extends Verdict {
  /** The command as the user is shown it. */
  command: string
  /** It is no command line, but an act such as "press "Order" on shop.example". */
  isAct?: true
  /** For prose: whether a command in the text decided, or a phrase. */
  matched?: 'command' | 'phrase'
}

export const RANK: Record<CommandVerdict, number> = { allow: 0, ask: 1, refuse: 2 }

export const allow = (): Verdict => ({ verdict: 'allow', reason: '' })
export const ask = (reason: string): Verdict => ({ verdict: 'ask', reason })
export const refuse = (reason: string): Verdict => ({ verdict: 'refuse', reason })
export const repair = (kind: CommandRemediation['kind'], key: string): Verdict => ({
  ...allow(),
  remediation: { kind, key },
})

function worse(a: Verdict, b: Verdict): Verdict {
  if (a.blocked || b.blocked) return a.blocked ? a : b
  if (a.verdict !== b.verdict) return RANK[b.verdict] > RANK[a.verdict] ? b : a
  // The grant of one host must not let through a line that also does something else.
  if (a.grant !== b.grant)
    return ask(a.grant && b.grant ? 'looks at more than one machine over ssh' : (a.grant ? b : a).reason)
  // The question would name nothing but the programs.
  if (a.stops !== b.stops) return a.stops ? b : a
  return !a.remediation && b.remediation ? b : a
}

/** Combines verdicts. Among equal ones the first keeps its reason. */
export const worst = (...verdicts: Verdict[]): Verdict => verdicts.reduce(worse, allow())

const GRANT_PREFIX = 'remote-read:'
export const remoteReadGrant = (host: string) => GRANT_PREFIX + host.toLowerCase()
export const grantHost = (key: string) =>
  key.startsWith(GRANT_PREFIX) ? key.slice(GRANT_PREFIX.length) : undefined
