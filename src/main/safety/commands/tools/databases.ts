/*
 * Judges commands that reach a database: migration tools, framework consoles and SQL clients. Each
 * program name in DATABASE_RULES leads to a rule, or to nested tables that choose one by
 * subcommand. Resets and rollbacks are refused, schema changes go through migration, which looks
 * at whose database is meant, and listings count as reads. The hand-written rules return at the
 * first check that matches, so the order of their lines decides the verdict. SQL clients get at
 * least a question, except sqlite3, which has its own proof that a call is harmless or stays in
 * the project.
 */
import { type Call, type Rule, rulesFor } from '../context.ts'
import { dbConsoleRemote, migration } from '../places/databases.ts'
import { resolvePath } from '../places/place.ts'
import { stdinText } from '../places/stdin.ts'
import { writeTargets } from '../places/targets.ts'
import { has, hasLetter, names, positional } from '../shell/word.ts'
import { allow, ask, refuse } from '../verdict.ts'
import { DESTRUCTIVE_SQL, sqlIn } from '../walk/prose.ts'
import { readOptions } from './options.ts'
import {
  asks,
  builds,
  commands,
  dashWords,
  edits,
  except,
  isInProject,
  judgeBy,
  reading,
  reads,
  refuses,
  unlisted,
} from './table.ts'

const RESETS = refuses('resets the database and deletes all of its data')
/**
 * Also covers commands that only rewrite the record of what ran, such as "alembic stamp" or
 * "prisma migrate resolve". A wrong record makes later migrations skip or repeat steps.
 */
const ROLLS_BACK = refuses('rewrites or rolls back the migration history')
const HOSTED = 'changes your hosted Supabase project'

/** Judges by whose database it changes. The remediation's key is the subcommand as it was written. */
const migrates =
  (tool: string): Rule =>
  (call) =>
    migration(tool, call.title, call)

const DELETES_HOSTED = refuses('deletes resources in your Supabase project')
/**
 * The given table is spread last, so an entry replaces a default only if its whole key is the same
 * string. "delete" alone would not replace "delete rm".
 */
const hosted = (table: Record<string, Rule> = {}) =>
  commands('--project-ref= --experimental', {
    'delete rm': DELETES_HOSTED,
    '': asks(HOSTED),
    '*': asks(HOSTED),
    ...table,
  })
/**
 * Takes --linked and --project-ref too, because a listing of the hosted project still changes
 * nothing.
 */
const LISTS = reads('-o= --output= --project-ref= --linked --local --json')

/**
 * Subcommands differ by what they touch: local files, the local stack or the hosted project. The
 * same word can therefore get different verdicts, as "list" under migration and "delete" under
 * functions.
 */
const supabase = commands('--workdir= --debug --version -v', {
  'status services': LISTS,
  init: edits(),
  'start gen test': builds('-x= --lang= --local --schema= --project-id= --exclude= --ignore-health-check', {
    match: /^[\w./-]+$/,
  }),
  db: commands('', {
    reset: RESETS,
    // Without --local the push goes to the hosted project, so it asks. With it, the push is judged
    // as a migration under a fixed title that leaves out the other options.
    push: ({ args, ...call }) =>
      has(args, '--local')
        ? migration('supabase', 'supabase db push --local', { ...call, args } as Call)
        : ask('pushes migrations to your hosted Supabase project'),
    'diff lint dump pull': edits(
      '-f> -s= --file> --schema= --local --linked --level= --data-only --role-only',
    ),
    start: builds(),
  }),
  migration: commands('', {
    up: migrates('supabase'),
    'repair squash down': ROLLS_BACK,
    list: LISTS,
    new: edits(),
  }),
  stop: except(
    asks('stops your local Supabase stack'),
    (args) => has(args, '--no-backup'),
    refuse('deletes the local database data'),
  ),
  seed: migrates('supabase'),
  functions: hosted({
    'serve new': builds('--no-verify-jwt --env-file= --debug --inspect'),
    'list download': LISTS,
  }),
  storage: except(
    hosted({
      ls: reads('-r --recursive --local --experimental'),
      cp: edits('-r --recursive --local --experimental'),
    }),
    (args) => has(args, '--linked'),
    ask(HOSTED),
  ),
  login: asks('signs in to Supabase'),
  'projects orgs branches': hosted({ list: LISTS }),
  'secrets link logout domains vanity-subdomains sso postgres-config network-restrictions ssl-enforcement config':
    hosted(),
})

/**
 * Anchored at both ends, so "db:migrate:up" matches but "db:migrate:down" does not. The latter is
 * caught by RAILS_RESETS.
 */
const railsMigration = /^db:(?:migrate(?::up)?|seed|create|prepare)$/
/**
 * The closing word boundary also accepts a further part after a colon, so "db:rollback:primary" is
 * refused like "db:rollback". Plain "db:migrate" does not match, since that branch needs redo,
 * reset or down.
 */
const RAILS_RESETS =
  /^db:(?:drop|reset|purge|truncate_all|(?:schema|structure|fixtures):load|rollback|migrate:(?:redo|reset|down)|setup|prepare:reset|seed:replant)\b/
const railsOptions = builds(
  '-p=b=e=fsvTj= --port= --binding= --environment= --force --skip-* --trace --fail-fast --api --database=',
)

const rails: Rule = (call) => {
  const { name, args } = call
  // Looks at every argument, because rake runs several tasks in one call: "rake db:migrate
  // db:drop" must be refused although its first task is a migration.
  if (args.some((arg) => RAILS_RESETS.test(arg))) return refuse('drops, resets or rolls back the database')
  if (
    /^(?:routes|about|stats|notes|-T|--tasks|--version|-v|version|db:version|db:migrate:status|middleware)$/.test(
      args[0] ?? '',
    ) ||
    args.length === 0
  )
    return allow()
  // An empty argument list has returned above, so args[0] exists from here on. For rake, the
  // letters p, e and E evaluate Ruby code given on the command line.
  if (
    /^(?:r|runner|c|console|db|dbconsole)$/.test(args[0]!) ||
    has(args, '-e', '-E', '--execute') ||
    (name === 'rake' && hasLetter(args, 'peE'))
  )
    return ask('runs code against the database that this task cannot check')
  // The task may follow options, so it is searched for in all arguments. The title is built from
  // the program and the task alone: "rake --trace db:seed" becomes "rake db:seed".
  const task = args.find((arg) => railsMigration.test(arg))
  if (task) return migration('rails', `${name} ${task}`, call)
  return /^(?:new|deploy|(?:app|rails):template|credentials:\w+|secrets:\w+)$/.test(args[0]!)
    ? unlisted(call, args[0])
    : railsOptions(call)
}

/** Takes the arguments after "manage.py". */
export const django: Rule = (call) => {
  const [command = '', ...rest] = positional(call.args)
  if (/^(?:flush|reset_db|sqlflush|reset_schema)$/.test(command))
    return refuse('deletes all data in the database')
  // "migrate zero" has only one word after the command, so the length check below would miss it.
  // For "migrate shop zero" this gives the more exact reason.
  if (command === 'migrate' && rest.includes('zero')) return refuse('rolls back every migration')
  // An app and a migration name, as in "migrate shop 0003", may point to a state older than the
  // current one. "migrate shop" alone only moves forward and goes on to migration.
  if (command === 'migrate' && rest.length >= 2) return refuse('can roll back migrations')
  if (command === 'migrate' || command === 'loaddata')
    return migration('django', `manage.py ${command}`, call)
  return /^(?:dbshell|shell|shell_plus)$/.test(command)
    ? ask('opens a shell on the database')
    : builds('* -o> --output> --pythonpath=')({ ...call, title: `manage.py ${command}` })
}

/** The consoles of Laravel and Symfony. */
export const isPhpConsole = (file: string): boolean => /(?:^|[\\/])(?:artisan|bin[\\/]console)$/.test(file)

const PHP_RESETS = [
  ...['migrate:fresh', 'migrate:refresh', 'migrate:reset', 'migrate:rollback', 'db:wipe'],
  ...['doctrine:database:drop', 'doctrine:schema:drop', 'doctrine:fixtures:load'],
]
const PHP_MIGRATES = [
  ...['migrate', 'db:seed', 'doctrine:schema:update', 'doctrine:migrations:migrate'],
  'doctrine:migrations:execute',
]
const PHP_OPENS = ['tinker', 'db', 'dbal:run-sql', 'doctrine:query:sql', 'doctrine:query:dql']

/** Both take shortened names, such as "d:s:d" for "doctrine:schema:drop". */
const isOneOf = (command: string, names: readonly string[]): boolean => {
  // Compares part by part: "d:s:d" splits into d, s and d, which begin doctrine, schema and drop.
  // A shortened name needs as many parts as the full one, and an empty part fails, since every
  // string starts with an empty one. A name without a colon must be equal, so "mig" does not count
  // as "migrate".
  const given = command.split(':')
  return names.some((name) => {
    const parts = name.split(':')
    return (
      name === command ||
      (given.length > 1 &&
        given.length === parts.length &&
        given.every((part, at) => part && parts[at]!.startsWith(part)))
    )
  })
}

/** Takes the arguments after "artisan" or "bin/console". */
export const phpConsole: Rule = (call) => {
  const [command = '', version] = positional(call.args)
  // With --append, loading fixtures adds rows without emptying the tables first, so it is lifted
  // out of the resets and judged as a migration. The shortened "d:f:l" counts as well.
  const adds = isOneOf(command, ['doctrine:fixtures:load']) && has(call.args, '--append')
  if (isOneOf(command, PHP_RESETS) && !adds) return refuse('drops, resets or rolls back the database')
  if (isOneOf(command, PHP_OPENS)) return ask('runs code against the database that this task cannot check')
  // A second word other than "latest" may name an older version, and --down asks for the way back,
  // so both are refused.
  if (isOneOf(command, PHP_MIGRATES) || adds)
    return (version && version !== 'latest') || has(call.args, '--down')
      ? refuse('can roll back migrations')
      : migration('php', command, call)
  return builds('* --env= --path=')({ ...call, title: `${call.title} console` })
}

/** Consoles can also run shell commands and write files, so none is allowed outright. */
const databaseConsole: Rule = (call) => {
  // Arguments and standard input are searched as one text, so a destructive statement is found in
  // "-c" as well as in a here-document. The newline keeps the last argument from running into the
  // first statement.
  if (sqlIn(`${call.args.join(' ')}\n${stdinText(call) ?? ''}`)) return refuse(DESTRUCTIVE_SQL)
  return ask(
    dbConsoleRemote(call) ? 'connects to a database on another machine' : 'opens a console on a database',
  )
}

/**
 * An option that is not listed here rules out both ways to be allowed in the sqlite rule below.
 */
const SQLITE = dashWords(
  '-readonly -batch -bail -header -noheader -column -csv -json -line -list -table -markdown -box -html -tabs -separator= -nullvalue=',
)
/**
 * Permits one plain argument, as in ".schema users", and nothing after it.
 */
const SQLITE_SHOWS = /^\.(?:tables|schema|indexes|databases|fullschema)(?: [\w%]+)?$/
/**
 * Holds keywords besides functions, because isPlainQuery takes each word before a parenthesis for
 * a function name. In "select count(*) from t where id in (1, 2)" it looks up both "count" and
 * "in".
 */
const ONLY_COMPUTES = names(
  `abs avg cast coalesce count date datetime exists group_concat hex ifnull iif in instr json_extract julianday length lower ltrim max min
  nullif over printf replace round rtrim strftime substr sum time total trim typeof unixepoch upper values and as by from not on or select then when where`,
)

/** What leads from a file of SQLite to programs and other files. */
const REACHES_OUT =
  /^\s*\.(?!(?:tables|schema|indexes|mode|headers?|separator|width|dump|quit|exit)\b)|\battach\b|\b(?:load_extension|writefile|readfile|edit|fts\w*_tokenizer)["'`\]]?\s*(?:\(|--|\/\*)/im
/** A name that begins with "|" would be a program. */
const USES_FILE =
  /^\s*\.(?:(import)(?: --?(?:csv|skip \d+))*|output|once|backup|save) (['"]?)([\w./-]+)\2(?: \w+)?\s*$/gim

/** The text without the lines that read or write a file of the project. */
const withoutOwnFiles = (text: string, call: Call) =>
  text.replace(USES_FILE, (line, reads: string | undefined, _quote: string, file: string) => {
    // Only "import" fills the first group. An import needs a file in the project, while the other
    // commands need a target that may be written. A line that passes is cut out, so that
    // REACHES_OUT does not stop at it; a line that fails stays and is found there.
    const isOwn = reads ? isInProject(file, call) : writeTargets([file], call).verdict === 'allow'
    return isOwn ? '' : line
  })

/** A single query whose functions only compute. Others write files or load code. */
const isPlainQuery = (sql: string) =>
  /^\s*select\b[^;]*;?\s*$/i.test(sql) &&
  !/\/\*|--/.test(sql) &&
  [...sql.matchAll(/(\w+)["\]`]?\s*\(/g)].every(([, name]) => ONLY_COMPUTES.has(name!.toLowerCase()))

const sqlite: Rule = reading((call) => {
  const { operands, unlisted: option } = readOptions(call.args, SQLITE)
  const [file = '', ...statements] = operands
  const { pipedFrom, redirects } = call.commands[call.index]!
  // The test for at least one statement is needed because every() holds for an empty list:
  // "sqlite3 app.db" alone would otherwise pass, though it opens a prompt.
  const onlyReads =
    !option &&
    !pipedFrom &&
    redirects.every(({ operator }) => !operator.startsWith('<')) &&
    statements.length > 0 &&
    statements.every((each) => SQLITE_SHOWS.test(each) || isPlainQuery(each)) &&
    // Other programs keep their data in such files too.
    isInProject(file, call) &&
    // It would make a file that is missing.
    call.context.disk.exists(resolvePath(file, call) ?? '')
  // A null from stdinText becomes an empty string here, which is why isOwn tests for null
  // separately.
  const text = [...statements, stdinText(call) ?? ''].join('\n')
  // Unlike onlyReads, this lets SQL change or delete data and the file be missing, as long as the
  // database is in the project and nothing in the text reaches beyond it. Empty text is left out,
  // as there would be nothing to judge.
  const isOwn =
    call.context.sourcePath !== undefined &&
    !call.context.readOnly &&
    !option &&
    file !== '' &&
    text.trim() !== '' &&
    stdinText(call) !== null &&
    isInProject(file, call) &&
    !REACHES_OUT.test(withoutOwnFiles(text, call))
  return onlyReads || isOwn ? allow() : judgeBy(databaseConsole, call)
})

const PRISMA =
  '--schema< --watch --generator= --name= --create-only --skip-seed --skip-generate --sql --no-hints --print --force -n='

/**
 * A key may hold several program names separated by spaces. Under prisma, "db push" is a migration
 * until --force-reset or --accept-data-loss turns it into the refusal kept in RESETS.held.
 */
export const DATABASE_RULES = rulesFor({
  supabase,
  'rails rake': rails,
  'manage.py django-admin': django,
  artisan: phpConsole,
  // No other place of a project holds a program that is known by this name.
  console: (call) => (isPhpConsole(call.original) ? phpConsole(call) : unlisted(call)),
  prisma: commands('--version -v', {
    'validate version': reads('--schema=  --json'),
    'format generate init studio debug': builds(`${PRISMA} --datasource-provider= --port= --browser=none`),
    migrate: commands('', {
      reset: RESETS,
      resolve: ROLLS_BACK,
      'status diff': reads('--schema= --from-* --to-* --script --exit-code'),
      'dev deploy': migrates('prisma'),
    }),
    db: commands('', {
      execute: asks('runs SQL this task cannot check in advance'),
      pull: edits(PRISMA),
      'push seed': except(
        migrates('prisma'),
        (args) => has(args, '--force-reset', '--accept-data-loss'),
        RESETS.held!,
      ),
    }),
  }),
  'drizzle-kit': commands('', {
    'generate check introspect studio': builds('--config< --name= --dialect= --schema= --out>'),
    '*': asks('changes a database this task cannot confirm it owns'),
  }),
  alembic: commands('-c< --config<', {
    'downgrade stamp': ROLLS_BACK,
    upgrade: migrates('alembic'),
    'history current heads branches show check': reads('-v --verbose --indicate-current'),
    revision: builds('-m: --message: --autogenerate --head= --rev-id='),
  }),
  sqlite3: sqlite,
  'psql mysql mariadb mongo mongosh redis-cli clickhouse-client': databaseConsole,
  pg_isready: reads('-h=p=U=d=q'),
  dropdb: RESETS,
  'pg_restore mysqlimport mongorestore mongoimport': asks(
    'changes a database this task cannot confirm it owns',
  ),
  createdb: asks('changes a database shared outside this task (your local development database)'),
})
