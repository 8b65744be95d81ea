/*
 * Recognises command lines of cloud tools that do nothing but list, by comparing their words
 * without options to a fixed table.
 */
import { isOption } from '../shell/word.ts'

/** By program, the exact subcommands that only list something. */
const READ_ONLY_LISTINGS = new Map([
  ['supabase', ['projects list', 'orgs list', 'branches list', 'migration list', 'status']],
  ['vercel', ['project ls', 'domains ls', 'teams ls', 'alias ls']],
  ['netlify', ['sites:list']],
  ['firebase', ['apps:list']],
  ['wrangler', ['whoami', 'deployments list', 'd1 list']],
])
const FLAGS = ['--json']
const VALUE_FLAGS = ['--output', '-o', '--scope', '--project-ref']

export function readOnlyListing(command: string, args: readonly string[]): boolean {
  const words: string[] = []
  for (let at = 0; at < args.length; at++) {
    const arg = args[at]!
    if (!isOption(arg)) words.push(arg)
    else if (VALUE_FLAGS.includes(arg)) {
      // The value is skipped, so it never counts as a word of the subcommand. A missing value
      // falls back to "-" and fails like one that looks like an option.
      if ((args[++at] ?? '-').startsWith('-')) return false
    } else if (!FLAGS.includes(arg) && !VALUE_FLAGS.some((flag) => arg.startsWith(`${flag}=`))) return false
  }
  // The whole phrase must match: "project ls --scope team" leaves "project ls" and passes,
  // "project ls extra" does not. An unknown program gives false.
  return READ_ONLY_LISTINGS.get(command)?.includes(words.join(' ')) ?? false
}
