/*
 * Decides whether a cloud or infrastructure command may run at once, must be asked about or is
 * refused. Most programs are table entries that pair a list of options with a pattern of reading
 * commands, and one shared builder turns such an entry into a rule. That rule tests for deletion
 * first, then for keys, then for plain reading and local work, and what is left becomes a
 * question. The order matters, because the reading patterns are loose enough to accept words that
 * the earlier tests catch. AWS has a rule of its own, while terraform, pulumi and ansible are put
 * together from the table helpers.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { migration } from '../places/databases.ts'
import { writeTargets } from '../places/targets.ts'
import { has, names, positional } from '../shell/word.ts'
import { allow, ask, refuse, type Verdict } from '../verdict.ts'
import { compileOptions, type OptionList, readOptions } from './options.ts'
import { asks, builds, commands, dashWords, edits, except, judgeBy, reading, reads } from './table.ts'

/**
 * Words are compared whole, so a colon form such as "pg:reset" needs its own entry beside "reset".
 */
const DELETES = names(
  'delete destroy remove rm terminate purge drop wipe truncate apps:destroy pg:reset sites:delete firestore:delete database:remove reset',
)
/** Their answers hold keys. */
const KEYS =
  /secret|token|password|credential|passwd|\bkeys?\b|kms|decrypt|presign|env:?(?:vars?|pull)|config:get|variables/i

/** A name may look like the verb of a listing, as in "instances stop web-1 list". */
const CHANGES =
  / (?:add|apply|attach|cancel|call|clear|connect|copy|create|deploy|detach|disable|enable|execute|export|failover|import|init|invoke|kill|move|patch|pause|power|promote|publish|reboot|recreate|replace|reset|resize|restart|restore|resume|rollback|rotate|run|save|scale|scp|send|set|ssh|start|stop|submit|suspend|undelete|unset|update|upgrade|write)(?:-\S*)?(?= )/

/**
 * An option outside the list keeps a command from counting as reading, even when its words match
 * the pattern.
 */
interface Reads {
  options: OptionList
  /** The positional words of a command that only reads. */
  lines: RegExp
}

const COMMON =
  '-vhqo=g=n=p=a= --json --output= --format= --query: --filter: --limit= --project= --region= --zone= --profile= --quiet --no-cli-pager --verbose --all --debug'
/**
 * A key may hold several program names with a space between them. The patterns are anchored at
 * both ends and see the operands joined by single spaces, so "compute instances list" matches for
 * gcloud, while a line with a word the pattern has no place for does not.
 */
const READS: Record<string, Reads> = {
  gcloud: {
    options: `${COMMON} --sort-by= --flatten= --location= --organization= --uri --page-size=`,
    lines:
      /^(?:version|info|(?:[\w-]+ )+(?:list|describe|get-value|get)(?: [\w./:@-]+)*|auth list|logging read .*)$/,
  },
  gsutil: { options: '-lhrad', lines: /^(?:ls|du|stat|version)(?: gs:[\w./*-]+)*$/ },
  az: {
    options: `${COMMON} --resource-group= --subscription= --name= --show-details`,
    lines: /^(?:version|(?:[\w-]+ )+(?:list|show)(?: [\w./:@-]+)*)$/,
  },
  'fly flyctl': {
    options: `${COMMON} --app= --no-tail`,
    lines:
      /^(?:status|logs|version|releases|info|(?:apps|machine|machines|volumes|regions|ips|certs|orgs) (?:list|show|status)(?: [\w.-]+)*|auth whoami)$/,
  },
  heroku: {
    options: `${COMMON} --app= --tail --num= --remote= -r= --team= -s`,
    lines:
      /^(?:apps|ps|logs|releases|version|status|regions|(?:apps|ps|releases|addons|domains|pg|buildpacks|pipelines|git)(?::(?:info|list))?|auth:whoami)(?: [\w.-]+)?$/,
  },
  railway: { options: COMMON, lines: /^(?:status|logs|list|whoami|version)$/ },
  doctl: { options: `${COMMON} --no-header`, lines: /^(?:version|(?:[\w-]+ )+(?:list|get)(?: [\w.-]+)*)$/ },
  eas: {
    options: `${COMMON} --platform=`,
    lines:
      /^(?:whoami|project:info|(?:build|update|submit|channel|branch|device):(?:list|view)(?: [\w-]+)?)$/,
  },
  'serverless sls cdk sst': { options: COMMON, lines: /^(?:doctor|version)$/ },
  'vercel vc': {
    options: `${COMMON} --scope= --yes`,
    lines:
      /^(?:whoami|(?:ls|list|inspect|logs)(?: [\w./:-]+)?|(?:project|domains|teams|alias|projects|dns|certs) ls)$/,
  },
  netlify: { options: COMMON, lines: /^(?:status|sites:list|functions:list|api listSites)$/ },
  firebase: {
    options: COMMON,
    lines: /^(?:projects:list|apps:list|functions:list|hosting:sites:list|use|functions:log)$/,
  },
  wrangler: {
    options: `${COMMON} --env=`,
    lines:
      /^(?:whoami|deployments list|d1 list|d1 info [\w-]+|kv namespace list|r2 bucket list|tail(?: [\w-]+)?|pages project list)$/,
  },
}

/** Subcommands that run the project here, by program. */
const LOCAL: Record<string, RegExp> = {
  serverless: /^(?:info|print|package|offline)$/,
  sls: /^(?:info|print|package|offline)$/,
  cdk: /^(?:ls|list|diff|synth)(?: [\w*-]+)*$/,
  sst: /^(?:list|diff)$/,
  vercel: /^(?:dev|build)$/,
  vc: /^(?:dev|build)$/,
  netlify: /^(?:dev|build|serve|functions:serve)$/,
  firebase: /^(?:serve|emulators:start)$/,
  wrangler: /^(?:dev|types|pages dev(?: [\w./-]+)?)$/,
}
/**
 * Judges the options of a subcommand that LOCAL has already matched, so it is reached only after
 * the tests for deletion, keys and reading.
 */
const runsHere = builds(
  '-qp= --port= --listen= --local --only= --import= --project= --prod --debug --offline --persist-to= --live --inspect? --stage= --quiet --json --all',
)

/**
 * The last resort of the cloud rules: it never allows, it only picks the wording of the question.
 */
function heldReason({ name, args }: Call): Verdict {
  const verbs = positional(args)
  // The first test needs a whole word, the second finds a part of one, as in "auth:login".
  // Listings such as "gcloud auth list" do not get here, because their read pattern has allowed
  // them before.
  if (has(verbs, 'login', 'auth') || verbs.some((verb) => /login|signin/.test(verb)))
    return ask(name === 'vercel' ? 'signs in to Vercel' : `signs in with ${name}`)
  const own: Record<string, string> = {
    vercel: 'deploys or changes your Vercel project',
    vc: 'deploys or changes your Vercel project',
    netlify: 'deploys or changes your Netlify site',
    firebase: 'deploys or changes your Firebase project',
  }
  return ask(own[name] ?? `deploys or changes cloud resources with ${name}`)
}

/**
 * Looks at each word in any position, so a resource that happens to be named "reset" is refused
 * too. The result is undefined when nothing matches, which lets callers go on with their own
 * tests.
 */
const deletes = ({ name, title, args }: Call): Verdict | undefined =>
  [...title.split(' '), ...positional(args)].some((verb) => DELETES.has(verb))
    ? refuse(`deletes resources with ${name}`)
    : undefined

function cloudTool({ options, lines }: Reads): Rule {
  // Compiled once for each table entry and shared by all later calls of the rule.
  const listed = compileOptions(options)
  return reading((call) => {
    // Must come before the read pattern: CHANGES has no "delete", so "instances delete web-1 list"
    // would otherwise count as a listing.
    const deleted = deletes(call)
    if (deleted) return deleted
    const { operands, unlisted } = readOptions(call.args, listed)
    const line = operands.join(' ')
    // Comes before the test for reading, since "secrets list" also fits the pattern of gcloud and
    // would be allowed there.
    if (!unlisted && KEYS.test(line)) return ask(`prints keys or passwords with ${call.name}`)
    // Without a subcommand, vercel deploys, and the others print their help.
    const onlyReads = line ? lines.test(line) && !CHANGES.test(line) : !/^v(?:ercel|c)$/.test(call.name)
    // An option that is not in the list may change what the command does, so matching words alone
    // are not enough.
    if (!unlisted && onlyReads) return allow()
    if (LOCAL[call.name]?.test(line)) return judgeBy(runsHere, call)
    // Applying migrations changes a database, so the rule for databases judges it instead of the
    // general question.
    const applies = call.name === 'wrangler' && /^d1 migrations apply/.test(positional(call.args).join(' '))
    return applies ? migration('wrangler', 'wrangler d1 migrations apply', call) : heldReason(call)
  })
}

/**
 * Reading stops at the first word that is no option, which makes its position the place of the
 * service. In "--region eu-west-1 s3 ls" that position is 2, so the service is "s3" and the
 * operation "ls".
 */
const AWS_LEADING = compileOptions(
  '--profile= --region= --output= --query= --no-cli-pager --no-paginate --color= --debug',
  { stops: true },
)
/**
 * The verb must end the word or be followed by a hyphen: "describe-instances" and "ls" match,
 * "listen" does not.
 */
const AWS_READ =
  /^(?:get|list|describe|head|scan|query|batch-get|lookup|search|wait|filter|validate|tail|ls)(?:-|$)/
/** Their answer is written to the file that the last word names. */
const AWS_SAVES =
  /^get-(?:object(?:-torrent)?|export|sdk|configuration|job-output|media|clip|snapshot-block|package-version-asset)$/
/** Options of the program itself that name a server, a certificate or a file. */
const AWS_OWN = /^--(?:endpoint-url|ca-bundle|cli-input|no-verify-ssl|no-sign-request|cli-binary)/

/**
 * The special cases for "configure" and for downloads stand before the general test, because their
 * operations also begin with reading verbs.
 */
const aws: Rule = reading((call) => {
  const { args } = call
  const deleted = deletes(call)
  if (deleted) return deleted
  const { first, unlisted } = readOptions(args, AWS_LEADING)
  const [service = '', operation = '', ...rest] = args.slice(first)
  // It is unknown whether an unlisted option takes a value, so the word taken for the service
  // could be the wrong one.
  if (unlisted) return ask('runs aws in a way this task cannot check')
  if (!service || operation === 'help') return allow()
  // "configure get" would pass AWS_READ because of its verb, yet it can print a stored key. Only
  // the listings are allowed here.
  if (service === 'configure')
    return /^list(?:-profiles)?$/.test(operation)
      ? allow()
      : ask(
          /^(?:get|export-credentials)$/.test(operation)
            ? 'prints your AWS credentials'
            : 'changes your AWS credentials',
        )
  if (AWS_SAVES.test(operation)) {
    // Finds the last word that is neither an option nor the value after one. For "--bucket b --key
    // k out.json" this is "out.json". Without that word, "k" and "b" are skipped as values,
    // nothing is found and the user is asked.
    const output = rest.findLast((arg, at) => !arg.startsWith('-') && !rest[at - 1]?.startsWith('--'))
    return output ? writeTargets([output], call) : ask('saves a download where it cannot tell')
  }
  // A value such as "file://plans.txt" is sent with the request.
  const sendsFile = rest.some((arg) => AWS_OWN.test(arg) || /(?:^|=)(?:fileb?|https?):\/\//.test(arg))
  // The second pattern looks at all arguments, because "ssm get-parameter" is a plain read until
  // "--with-decryption" is added.
  if (
    KEYS.test(`${service} ${operation}`) ||
    /with-decryption|session-token|authorization/.test(args.join(' '))
  )
    return ask('prints keys or passwords with aws')
  // A reading verb is not enough when an option sends a local file or names another server.
  return AWS_READ.test(operation) && !sendsFile ? allow() : heldReason(call)
})

/**
 * Only used once a flag that lists or checks is present; it then judges the other options.
 */
const listsPlaybook = builds(
  '-vi<l=t= --inventory< --syntax-check --list-hosts --list-tasks --limit= --tags= --skip-tags=',
)

/**
 * Terraform writes its long options with a single dash, so this list goes through dashWords before
 * a table uses it.
 */
const TERRAFORM = `-json -no-color -input= -out> -var= -var-file= -target= -lock= -lock-timeout= -refresh= -refresh-only -destroy -detailed-exitcode -parallelism=
  -compact-warnings -upgrade -reconfigure -backend= -backend-config= -recursive -check -diff -write= -list= -raw -state= -type=`
const CHANGES_CLOUD = 'changes your cloud infrastructure'
/**
 * Serves as the fallback of several tables: "state rm" is refused for its word "rm", while "apply"
 * holds no deleting word and leads to the question.
 */
const changesCloud: Rule = reading((call) => deletes(call) ?? ask(CHANGES_CLOUD))

/**
 * Each entry of READS keeps its key, also when that names two programs. In the nested tables "*"
 * takes the subcommands without an entry, so a new terraform subcommand leads to a question until
 * it is added. The pattern under "providers" can match nothing, which keeps any further word from
 * passing as a read.
 */
export const CLOUD_RULES = rulesFor({
  ...Object.fromEntries(Object.entries(READS).map(([programs, known]) => [programs, cloudTool(known)])),
  aws,
  'terraform tofu': commands(dashWords('-chdir= -version'), {
    'version graph': reads(dashWords(TERRAFORM)),
    providers: reads('', { match: /^(?!)/ }),
    // Only as plain text, the values that are marked as sensitive stay hidden.
    output: except(
      reads(dashWords(TERRAFORM)),
      (args) => args.some((arg) => /^--?json$/.test(arg) || KEYS.test(arg)),
      ask('prints keys or passwords with terraform'),
    ),
    show: except(
      builds(dashWords(TERRAFORM)),
      (args) => has(args, '-json', '--json'),
      ask('prints keys or passwords with terraform'),
    ),
    'init plan validate fmt get': builds(dashWords(TERRAFORM)),
    workspace: commands('', { 'list show': reads(), 'select new': edits(), '*': changesCloud }),
    state: commands('', { 'list show': reads(dashWords(TERRAFORM)), '*': changesCloud }),
    '*': changesCloud,
  }),
  pulumi: commands('-s= -C= --stack= --cwd= --non-interactive', {
    preview: builds('-s= --stack= --diff --json --non-interactive'),
    stack: commands('', { 'ls output graph': reads('--json'), '': reads(), '*': changesCloud }),
    'version whoami about': reads('-v --json'),
    '*': changesCloud,
  }),
  'ansible-lint tflint tfsec checkov': builds('-qf= --format= --recursive --minimum-failure-severity='),
  ansible: reads(),
  // The inventory may be a program.
  'ansible-playbook': (call) =>
    has(call.args, '--syntax-check', '--list-hosts', '--list-tasks')
      ? listsPlaybook(call)
      : ask('changes other machines'),
  'ansible-galaxy': asks('changes other machines'),
})
