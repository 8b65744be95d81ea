import { type Call, type Rule, rulesFor } from '../context.ts'
import { migration } from '../places/databases.ts'
import { placeOf } from '../places/place.ts'
import { writeTargets } from '../places/targets.ts'
import { has, hasLetter, isOption, names, operands, optionValues, positional } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict, worst } from '../verdict.ts'
import { bySubcommand } from './installers.ts'
import { readOnlyListing } from './listings.ts'

const DELETES = names(
  'delete destroy remove rm terminate purge drop wipe truncate apps:destroy pg:reset sites:delete firestore:delete database:remove reset',
)
const READ_VERBS = /^(?:get|list|ls|describe|show|status|logs?|top|info|view|whoami|version|help|history)$/
const READ_WORD =
  /^(?:(?:describe|list|get)-.+|\w+:(?:list|info|get)|s3|sts|config|projects|compute|instances|apps)$/

const SCOPE_OPTIONS = ['-n', '--namespace', '--context', '--profile', '--region', '--output', '-R', '--repo']

/** Whether an option stands before a subcommand, so that its value could be mistaken for that subcommand. */
function hidesSubcommand(args: readonly string[], count: number): boolean {
  const words = args.filter(
    (arg, at) => ![arg, args[at - 1] ?? ''].some((word) => SCOPE_OPTIONS.includes(word)),
  )
  const leading = words.filter((word) => !/^(?:-.*=|--no-)/.test(word)).slice(0, count)
  return leading.some(isOption) && positional(words).length > count
}

function aws(call: Call): Verdict | undefined {
  const { args } = call
  const [service, operation] = operands(
    args,
    '--profile',
    '--region',
    '--output',
    '--endpoint-url',
    '--query',
  )
  if (service === 'configure' && /^(?:get|export-credentials)$/.test(operation ?? ''))
    return ask('prints your AWS credentials')
  if (/^get-object(?:-torrent)?$/.test(operation ?? '')) {
    const output = args.findLast(
      (arg, index) =>
        index > args.indexOf(operation!) && !arg.startsWith('-') && !args[index - 1]!.startsWith('--'),
    )
    return output ? writeTargets([output], call) : ask('saves a download where it cannot tell')
  }
  if (
    `${service} ${operation}` === 's3 ls' ||
    /^(?:get|list|describe|head|scan|query|batch-get|lookup|search|wait|filter|validate)(?:-|$)/.test(
      operation ?? '',
    )
  )
    return allow()
  return service === 'configure' && !operation ? ask('changes your AWS credentials') : undefined
}

function byTool(call: Call, [verb = '', second = '']: string[]): Verdict | undefined {
  const readsOr = (reads: boolean, reason: string) => (reads ? allow() : ask(reason))
  switch (call.name) {
    case 'aws':
      return aws(call)
    case 'vercel':
    case 'vc':
      // Any other first word is a folder to deploy.
      return readsOr(
        /^(?:dev|build|ls|list|inspect|logs|whoami|help)$/.test(verb),
        verb === 'login' ? 'signs in to Vercel' : 'deploys or changes your Vercel project',
      )
    case 'netlify':
      return readsOr(
        /^(?:dev|build|status|help|functions:serve|serve)$/.test(verb),
        'deploys or changes your Netlify site',
      )
    case 'firebase':
      return readsOr(
        /^(?:emulators:(?!exec)\w+|serve|help|projects:list|use)$/.test(verb),
        'deploys or changes your Firebase project',
      )
    case 'terraform':
    case 'tofu':
    case 'pulumi':
      return readsOr(
        /^(?:init|plan|validate|fmt|show|output|preview|version|providers|graph)$/.test(verb) ||
          (verb === 'state' && !/^(?:mv|push|replace-provider)$/.test(second)),
        'changes your cloud infrastructure',
      )
    case 'kubectl':
    case 'helm':
      return readsOr(
        READ_VERBS.test(verb) ||
          /^(?:config|api-resources|explain|port-forward|cluster-info|template|lint|search|repo)$/.test(verb),
        'changes your cluster',
      )
    case 'wrangler':
      if (verb === 'd1' && has(call.args, 'apply'))
        return migration('wrangler', 'wrangler d1 migrations apply', call)
      return verb === 'dev' || verb === 'types' ? allow() : undefined
    default:
      return undefined
  }
}

const cloud: Rule = (call) => {
  const { name, args } = call
  const verbs = positional(args)
  if (verbs.some((verb) => DELETES.has(verb))) return refuse(`deletes resources with ${name}`)
  if (readOnlyListing(name, args)) return allow()
  if (hidesSubcommand(args, 1) || has(args, '--post-renderer'))
    return ask(`runs ${name} in a way this task cannot check`)
  const own = byTool(call, operands(args, '-n', '--namespace', '--context'))
  if (own) return own
  if (verbs.length > 0 && verbs.every((verb) => READ_VERBS.test(verb) || READ_WORD.test(verb))) return allow()
  return ask(
    has(verbs, 'login', 'auth') ? `signs in with ${name}` : `deploys or changes cloud resources with ${name}`,
  )
}

function githubApi(args: string[]): Verdict {
  const methods = optionValues(args, '-X', '--method').map((method) => method.replace(/^=/, '').toUpperCase())
  if (methods.includes('DELETE')) return refuse('deletes something on GitHub')
  const sends = optionValues(args, '-f', '-F', '--field', '--raw-field', '--input').length > 0
  return sends || methods.some((method) => method !== 'GET' && method !== 'HEAD')
    ? ask('changes something on GitHub')
    : allow()
}

const github: Rule = (call) => {
  const { args } = call
  const [area = '', verb = ''] = operands(args, '-R', '--repo', '-X', '--method')
  const both = `${area} ${verb}`.trim()
  if (
    /^(?:repo|release|issue|gist|label|secret|variable|cache|run|project|codespace|extension|ssh-key|gpg-key|ruleset) (?:delete|rm|remove|archive|close|lock|transfer|delete-asset|unlink)$/.test(
      both,
    )
  )
    return refuse('deletes or closes something on GitHub')
  if (area === 'api') return githubApi(args)
  if (hidesSubcommand(args, 2) || (both === 'repo clone' && has(args, '--')))
    return ask('runs gh in a way this task cannot check')
  if (area === 'config' && has(args, 'oauth_token')) return ask('prints your GitHub token')
  if (area === 'auth')
    return verb === 'status' && !hasLetter(args, 't') && !has(args, '--show-token')
      ? allow()
      : ask('signs in to GitHub')
  if (both === 'config set') return ask('changes the settings of gh, which can make it run other programs')
  if (verb === 'download') return writeTargets(optionValues(args, '-D', '--dir', '-O', '--output'), call)
  if (both === 'repo clone') return writeTargets(positional(args).slice(3), call)
  const reads =
    /^(?:view|list|status|diff|checks|watch|browse|search|help)$/.test(verb) ||
    /^(?:status|search|browse|help|version|completion|config|)$/.test(area)
  if (reads || both === 'pr checkout') return allow()
  return ask(both === 'pr merge' ? 'merges a pull request on GitHub' : `posts to GitHub (gh ${both})`)
}

const STOPS_CONTAINERS = ask('stops containers this task did not start')
const DELETES_COMPOSED = refuse('deletes Docker containers or volumes')
const PUSHES_IMAGE = ask('publishes an image to a registry')

const dockerCommand = bySubcommand(
  [String.raw`compose (?:\S+ )*rm`, DELETES_COMPOSED],
  [
    String.raw`compose (?:\S+ )*(?:down|stop|kill)`,
    ({ args }) =>
      has(args, '-v', '--volumes', '--rmi')
        ? DELETES_COMPOSED
        : ask('stops Docker services you may be using'),
  ],
  [
    'rmi?|(?:system|volume|image|container|network|builder|buildx) (?:prune|rm|remove)',
    refuse('deletes Docker containers, images or volumes'),
  ],
  ['(?:container )?(?:kill|stop|restart|pause)', STOPS_CONTAINERS],
  ['(?:compose |image )?push', PUSHES_IMAGE],
  ['buildx?', ({ args }) => (has(args, '--push') ? PUSHES_IMAGE : allow())],
  ['login', ask('signs in to a container registry')],
)

/** The paths of this computer that a Docker command mounts or writes. */
const hostPaths = (args: string[]) => [
  ...optionValues(args, '-v', '--volume').map((volume) => volume.split(':')[0]!),
  ...optionValues(args, '--mount').flatMap((mount) => /\b(?:source|src)=([^,]*)/.exec(mount)?.[1] ?? []),
  ...(has(args, 'save', 'export', 'build') ? optionValues(args, '-o', '--output') : []),
  ...(positional(args).slice(0, 2).includes('cp')
    ? positional(args)
        .slice(-1)
        .filter((arg) => !arg.includes(':'))
    : []),
]

const docker: Rule = (call) => {
  const outside = hostPaths(call.args).find((path) => !['workspace', 'scratch'].includes(placeOf(path, call)))
  return worst(
    dockerCommand(call),
    outside ? ask(`lets a container reach files outside the task workspace (${outside})`) : allow(),
  )
}

export const CLOUD_RULES = rulesFor({
  'aws gcloud gsutil az vercel vc netlify firebase terraform tofu pulumi kubectl helm wrangler fly flyctl heroku railway doctl eas serverless cdk':
    cloud,
  gh: github,
  'docker podman': docker,
  'docker-compose': (call) => docker({ ...call, args: ['compose', ...call.args] }),
})
