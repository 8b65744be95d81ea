/*
 * Judges the command lines of gh and glab. Most subjects, such as issues and releases, share the
 * table that area builds, where viewing is checked against VIEWS, deleting is refused and the rest
 * is asked about as a post. "gh api" is judged by its method and fields, and downloads and clones
 * also by the folder they write to. Before all of this, GITHUB_RULES checks the filters of gh,
 * since a filter can give away tokens in a command that otherwise only reads.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { writeTargets } from '../places/targets.ts'
import { hasLetter, optionValues } from '../shell/word.ts'
import { allow, ask, refuse, worst } from '../verdict.ts'
import { compileOptions, readOptions } from './options.ts'
import { asks, builds, commands, edits, except, judgeBy, reading, reads, refuses, unlisted } from './table.ts'

const VIEWS = `-cR=q:t:L=s=l=A=a=S:B=H=b=u=w=e=j= -R= --repo= --json= --jq: --template: --limit= --state= --label= --author= --assignee= --search: --base= --head=
  --comments --log --log-failed --job= --exit-status --patch --name-only --color= --branch= --workflow= --user= --status= --event= --required --watch --interval=
  --fail-fast --active --hostname=github.com --order= --sort= --owner= --language= --visibility= --verbose -v --yaml --ref= --created: --topic= --draft --mention=
  --milestone= --source --fork --archived --no-archived --exclude-drafts --exclude-pre-releases --attempt= --commit= --all --merged --closed? --match= --filename= --extension= --involves= --review= --checks= --reviewed-by= --review-requested= --no-milestone --reason=
  --include-forks= --license= --followers: --forks: --stars: --updated:`
const DELETES = refuses('deletes or closes something on GitHub')
/**
 * Serves as one key of the table in area. The entry for "pr" uses the same key to replace DELETES
 * by posts, so "gh pr close 5" is asked about while "gh issue close 5" is refused. A key with
 * other text would not replace it but stand beside it.
 */
const DELETING = 'delete rm remove archive close lock transfer delete-asset unlink'

const posts: Rule = reading(({ title }: Call) => ask(`posts to GitHub (${title})`))

const apiOptions = compileOptions(
  '-iq:t:X=H:p=f:F: --method= --header: --field: --raw-field: --jq: --template: --paginate --slurp --include --cache= --silent --preview= --verbose',
)

const api: Rule = reading((call) => {
  const { args } = call
  // The value may come with its "=", and in small letters: "-X=delete" becomes "DELETE". All given
  // methods are kept, so a "GET" cannot hide another one beside it.
  const methods = optionValues(args, '-X', '--method').map((method) => method.replace(/^=/, '').toUpperCase())
  if (methods.includes('DELETE')) return refuse('deletes something on GitHub')
  const fields = optionValues(args, '-f', '-F', '--field', '--raw-field')
  const sends = methods.includes('GET')
    ? fields.some((field) => /=@/.test(field)) || optionValues(args, '--input').length > 0
    : fields.length > 0 || optionValues(args, '--input').length > 0
  if (sends || methods.some((method) => method !== 'GET' && method !== 'HEAD'))
    return ask('changes something on GitHub')
  // "--input" is missing from apiOptions without harm, as each use of it has been asked about
  // above.
  const { operands, unlisted: option } = readOptions(args, apiOptions)
  // A whole address can lead to any server.
  const elsewhere = operands.find((path) => /^[a-z]+:|^\/\//i.test(path))
  return option || elsewhere ? unlisted(call, option ?? elsewhere) : allow()
})

/** Reads of one kind of object. What is not listed posts something. */
const area = (table: Record<string, Rule> = {}) =>
  commands('-R= --repo=', {
    'view list status diff checks watch': reads(VIEWS),
    [DELETING]: DELETES,
    '*': posts,
    ...table,
  })

/**
 * Without a named folder or file, the download lands in the current folder, so "." is checked.
 * With one, the list is empty and the named place is left to the options.
 */
const downloads: Rule = (call) =>
  worst(
    edits('-p=n=R=D>O>A= --pattern= --name= --repo= --dir> --output> --archive= --skip-existing')(call),
    writeTargets(
      optionValues(call.args, '-D', '--dir', '-O', '--output').length > 0 ? [] : ['.'],
      call,
      'appends',
    ),
  )

const cloneOptions = edits('-u= --upstream-remote-name=')
const clones: Rule = (call) => {
  // "gh repo clone team/app" writes to "./app", unless a second word names the folder.
  const [source = '', folder = `./${source.split('/').at(-1)}`] = call.args.filter(
    (arg) => !arg.startsWith('-'),
  )
  // What follows "--" goes on to git clone, which cloneOptions does not cover.
  return worst(
    call.args.includes('--') ? ask('runs gh in a way this task cannot check') : cloneOptions(call),
    writeTargets([folder], call, 'appends'),
  )
}

/**
 * A subcommand that is not listed counts as a post and is asked about, so a new one in gh is never
 * allowed by default.
 */
const gh = commands('-R= --repo= --version', {
  'issue label secret variable cache project codespace extension ssh-key gpg-key ruleset workflow org':
    area(),
  pr: area({
    checkout: builds('-bf -b= -R= --branch= --repo= --detach --recurse-submodules'),
    merge: asks('merges a pull request on GitHub'),
    [DELETING]: posts,
  }),
  repo: area({ clone: clones }),
  gist: area({ clone: clones }),
  run: area({ download: downloads }),
  release: area({ download: downloads }),
  api,
  'search status': reads(VIEWS),
  browse: edits(`${VIEWS} -n --no-browser -w --wiki --projects --releases --settings`),
  auth: commands('', {
    status: except(
      reads('-ah= --active --hostname='),
      (args) => hasLetter(args, 't'),
      ask('signs in to GitHub'),
    ),
    token: asks('prints your GitHub token'),
    '*': asks('signs in to GitHub'),
  }),
  config: commands('', {
    'get list': except(
      reads('-h= --host='),
      (args) => args.includes('oauth_token'),
      ask('prints your GitHub token'),
    ),
    '*': asks('changes the settings of gh, which can make it run other programs'),
  }),
  'completion version': reads('-s= --shell='),
  '*': posts,
})

/** The filter language of gh can also print the environment, and with it the user's tokens. */
const FILTER_READS_ENVIRONMENT = /\$ENV\b|(?<![\w.$"-])env\b/

export const GITHUB_RULES = rulesFor({
  gh: reading((call) => {
    // This must come before the tables, as they accept "--jq" as a plain option. "env.HOME" and
    // "$ENV" match, while ".env" is just a field of the answer and does not.
    if (optionValues(call.args, '-q', '--jq').some((filter) => FILTER_READS_ENVIRONMENT.test(filter)))
      return ask('can print the tokens in the environment')
    // gh reads the repository's settings through git, and only a direct line has its folder checked.
    return call.context.readOnly && !call.isDirect ? judgeBy(edits(), call) : gh(call)
  }),
  glab: commands('-R= --repo=', {
    'mr issue ci release repo': commands('-R= --repo=', {
      'view list status diff': reads(VIEWS),
      '*': posts,
    }),
    '*': posts,
  }),
})
