/*
 * Works out whose database a command would touch and turns that into a verdict. For a migration,
 * an address in the options wins, then the tool's flags and settings files, then `DATABASE_URL`;
 * `urlTarget` sorts the address found. Files are read through the decision's `disk`, which gives
 * no text for a file that the line itself rewrites. For a console, only the arguments are searched
 * for hosts.
 */
import { basename, dirname, resolve } from 'node:path'
import type { Call, Setting } from '../context.ts'
import { has, optionValues } from '../shell/word.ts'
import { ask, repair, type Verdict } from '../verdict.ts'
import { within } from './disk.ts'

type DatabaseTarget = 'task-local' | 'shared' | 'remote' | 'unknown'

/**
 * Anchored at both ends, so `localhost.example.com` does not match. IPv6 brackets must be removed
 * before the test.
 */
const LOOPBACK_HOST = /^(?:localhost|127(?:\.\d+){3}|::1|0\.0\.0\.0|host\.docker\.internal)$/i
/**
 * The order is the precedence: the first file with a value that is not empty wins.
 */
const ENV_FILES = ['.env.local', '.env.development.local', '.env.development', '.env']
const HAS_SCHEME = /^[a-z][a-z\d+]*:\/\//i

const read = ({ disk, workspace }: Setting, file: string) => disk.read(resolve(workspace, file))

function envValue(name: string, { prefix, context }: Call): string | undefined {
  // `export DB_HOST="db" # main` gives `db`. The name enters the pattern unescaped, so it may hold
  // only word characters.
  const line = new RegExp(String.raw`^[ \t]*(?:export +)?${name} *= *["']?([^"'\n#]*)`, 'm')
  const inFiles = () =>
    ENV_FILES.map((file) => line.exec(read(context, file) ?? '')?.[1]?.trim()).find(Boolean)
  // `??` lets a variable set to an empty text on the command line still override the files.
  return prefix.get(name) ?? context.env?.[name] ?? inFiles()
}

function urlTarget(text: string, base: string, context: Setting): DatabaseTarget {
  const address = text.trim()
  if (context.taskLocalDatabases?.some((own) => own.trim() === address)) return 'task-local'
  const isFileName = /\.(?:db|sqlite3?)$|^:memory:$/i.test(address) && !address.includes('://')
  const file =
    /^(?:file:|sqlite3?:(?:\/{2,3})?)(.*)$/.exec(address)?.[1] ?? (isFileName ? address : undefined)
  if (file !== undefined) {
    // A shell or tool would still expand these, so the real path is not known.
    if (/^~|\$/.test(file)) return 'unknown'
    return within(context.workspace, resolve(base, file.split('?')[0]!)) ? 'task-local' : 'shared'
  }
  const host = URL.parse(address)?.hostname.replace(/^\[|\]$/g, '')
  if (!host) return 'unknown'
  return LOOPBACK_HOST.test(host) ? 'shared' : 'remote'
}

/**
 * Undefined lets the caller go on to `DATABASE_URL`; "unknown" stops there and asks.
 */
function prismaTarget(call: Call): DatabaseTarget | undefined {
  const { context } = call
  const [file] = [
    ...optionValues(call.args, '--schema'),
    ...['prisma/schema.prisma', 'schema.prisma'].filter((name) => read(context, name)),
  ]
  const source = /datasource\s+\w+\s*\{([^}]*)/.exec((file && read(context, file)) ?? '')?.[1] ?? ''
  const [, literal, variable] = /\burl\s*=\s*(?:"([^"]*)"|env\(\s*"(\w+)")/.exec(source) ?? []
  const url = literal ?? (variable && envValue(variable, call))
  // A relative file starts at the schema's folder: `file:./dev.db` in `prisma/schema.prisma` means
  // `prisma/dev.db`.
  if (url) return urlTarget(url, dirname(resolve(context.workspace, file!)), context)
  return /provider\s*=\s*"sqlite"/.test(source) ? 'unknown' : undefined
}

/** What the tool's own options and the project's settings say. */
function configuredTarget(tool: string, call: Call): DatabaseTarget | undefined {
  const { args, context } = call
  if (tool === 'supabase') return has(args, '--linked') ? 'remote' : 'shared'
  if (tool === 'wrangler') return has(args, '--remote') ? 'remote' : 'task-local'
  if (tool === 'prisma') return prismaTarget(call)
  if (tool === 'rails') {
    const settings = read(context, 'config/database.yml') ?? ''
    // One server adapter or `url:` anywhere in the file is enough to stop it counting as local.
    return /adapter:\s*sqlite3/.test(settings) &&
      !/adapter:\s*(?:postgresql|mysql2|trilogy)|url:/.test(settings)
      ? 'task-local'
      : undefined
  }
  if (tool === 'django') {
    const folders = ['.', 'config', 'app', 'project', basename(context.workspace)]
    const settings = folders.map((folder) => read(context, `${folder}/settings.py`)).find(Boolean) ?? ''
    return settings.includes('django.db.backends.sqlite3') && !/backends\.(?:postgresql|mysql)/.test(settings)
      ? 'task-local'
      : undefined
  }
  const connection = tool === 'php' && envValue('DB_CONNECTION', call)
  if (connection === 'sqlite') {
    const file = envValue('DB_DATABASE', call)
    return file ? urlTarget(file, context.workspace, context) : 'task-local'
  }
  const host = connection && envValue('DB_HOST', call)
  if (host) return LOOPBACK_HOST.test(host) ? 'shared' : 'remote'
  const url =
    tool === 'alembic' && /^sqlalchemy\.url *= *(.+)$/m.exec(read(context, 'alembic.ini') ?? '')?.[1]
  // `%(` marks a value that the ini file fills in from elsewhere, so it is no address yet.
  return url && !url.includes('%(') ? urlTarget(url, context.workspace, context) : undefined
}

function databaseTarget(tool: string, call: Call): DatabaseTarget {
  // When the option is repeated, the last one counts.
  const explicit = optionValues(call.args, '--db-url', '--url', '--database-url').at(-1)
  const configured = explicit === undefined && configuredTarget(tool, call)
  return (
    configured ||
    urlTarget(explicit ?? envValue('DATABASE_URL', call) ?? '', call.context.workspace, call.context)
  )
}

/** The verdict for a command that changes a database, by whose database it is. */
export function migration(tool: string, label: string, call: Call): Verdict {
  return {
    'task-local': repair('migration', label),
    remote: ask('changes a remote database'),
    shared: ask('changes a database shared outside this task (your local development database)'),
    unknown: ask('changes a database this task cannot confirm it owns'),
  }[databaseTarget(tool, call)]
}

/** Whether a database console connects to another host. */
export function dbConsoleRemote({ name, args, context }: Call): boolean {
  if (name === 'sqlite3') return false
  const hosts = [
    ...optionValues(args, '-h', '-H', '--host', '--url', '--uri'),
    ...args.filter(
      (arg) =>
        HAS_SCHEME.test(arg) || (name.startsWith('mongo') && /^[\w-]+(?:\.[\w-]+)+(?::\d+)?\//.test(arg)),
    ),
    ...args.flatMap((arg) => /\bhost=([^\s;&]+)/.exec(arg)?.[1] ?? []),
  ]
  return hosts.some((value) => {
    if (HAS_SCHEME.test(value)) return urlTarget(value, context.workspace, context) === 'remote'
    // `db.example.com:5432/app` becomes `db.example.com`. The lookbehind keeps `::1` whole, and a
    // socket folder such as `/tmp` becomes empty, which is not remote.
    const host = /^\[([^\]]*)/.exec(value)?.[1] ?? value.replace(/(?<!:)(?::\d+)?(?:\/.*)?$/, '')
    return host !== '' && !LOOPBACK_HOST.test(host)
  })
}
