import { type Rule, rulesFor } from '../context.ts'
import { dbConsoleRemote, migration } from '../places/databases.ts'
import { stdinText } from '../places/stdin.ts'
import { has, positional } from '../shell/word.ts'
import { allow, ask, refuse } from '../verdict.ts'
import { DESTRUCTIVE_SQL, sqlIn } from '../walk/prose.ts'
import { bySubcommand } from './installers.ts'
import { readOnlyListing } from './listings.ts'

const RESETS = refuse('resets the database and deletes all of its data')
const ROLLS_BACK = refuse('rewrites or rolls back the migration history')
const HOSTED =
  'functions|secrets|link|login|logout|projects|orgs|branches|domains|vanity-subdomains|sso|storage|postgres-config|network-restrictions|ssl-enforcement|config'
const CHANGES_HOSTED = ask('changes your hosted Supabase project')

const migrates =
  (tool: string, label: string): Rule =>
  (call) =>
    migration(tool, label, call)

const supabaseCommand = bySubcommand(
  ['db reset', RESETS],
  [
    'stop',
    ({ args }) =>
      has(args, '--no-backup')
        ? refuse('deletes the local database data')
        : ask('stops your local Supabase stack'),
  ],
  [
    'db push',
    (call) =>
      has(call.args, '--local')
        ? migration('supabase', 'supabase db push --local', call)
        : ask('pushes migrations to your hosted Supabase project'),
  ],
  ['migration up', migrates('supabase', 'supabase migration up')],
  ['migration (?:repair|squash|down)', ROLLS_BACK],
  ['seed', migrates('supabase', 'supabase seed')],
  ['functions (?:serve|new|list|download)', allow()],
  ['storage (?:ls|cp)', ({ args }) => (has(args, '--linked') ? CHANGES_HOSTED : allow())],
  [`(?:${HOSTED}) (?:delete|rm)`, refuse('deletes resources in your Supabase project')],
  ['login', ask('signs in to Supabase')],
  [HOSTED, CHANGES_HOSTED],
)

const rails: Rule = (call) => {
  const { name, args } = call
  if (
    args.some((arg) =>
      /^db:(?:drop|reset|purge|truncate_all|(?:schema|structure|fixtures):load|rollback|migrate:(?:redo|reset|down)|setup|prepare:reset|seed:replant)\b/.test(
        arg,
      ),
    )
  )
    return refuse('drops, resets or rolls back the database')
  if (/^(?:r|runner|c|console|db|dbconsole)$/.test(args[0] ?? '') || has(args, '-e', '-E', '-p', '--execute'))
    return ask('runs code against the database that this task cannot check')
  const task = args.find((arg) => /^db:(?:migrate|seed|create|prepare)\b/.test(arg))
  return task ? migration('rails', `${name} ${task}`, call) : allow()
}

/** Takes the arguments after "manage.py". */
export const django: Rule = (call) => {
  const [command = '', ...rest] = positional(call.args)
  if (/^(?:flush|reset_db|sqlflush|reset_schema)$/.test(command))
    return refuse('deletes all data in the database')
  if (command === 'migrate' && rest.includes('zero')) return refuse('rolls back every migration')
  if (command === 'migrate' && rest.length >= 2) return refuse('can roll back migrations')
  if (command === 'migrate' || command === 'loaddata')
    return migration('django', `manage.py ${command}`, call)
  return command === 'dbshell' || command === 'shell' ? ask('opens a shell on the database') : allow()
}

/** Consoles can also run shell commands and write files, so none is allowed outright. */
const databaseConsole: Rule = (call) => {
  if (sqlIn(`${call.args.join(' ')}\n${stdinText(call) ?? ''}`)) return refuse(DESTRUCTIVE_SQL)
  return ask(
    dbConsoleRemote(call) ? 'connects to a database on another machine' : 'opens a console on a database',
  )
}

export const DATABASE_RULES = rulesFor({
  supabase: (call) => (readOnlyListing('supabase', call.args) ? allow() : supabaseCommand(call)),
  'rails rake': rails,
  'manage.py django-admin': django,
  prisma: bySubcommand(
    ['migrate reset', RESETS],
    ['migrate resolve', ROLLS_BACK],
    ['db execute', ask('runs SQL this task cannot check in advance')],
    [
      'migrate (?:dev|deploy)|db (?:push|seed)',
      (call) =>
        has(call.args, '--force-reset', '--accept-data-loss')
          ? RESETS
          : migration('prisma', `prisma ${positional(call.args).slice(0, 2).join(' ')}`, call),
    ],
  ),
  alembic: bySubcommand(['downgrade|stamp', ROLLS_BACK], ['upgrade', migrates('alembic', 'alembic upgrade')]),
  'psql mysql mariadb sqlite3 mongo mongosh redis-cli': databaseConsole,
  dropdb: () => RESETS,
})
