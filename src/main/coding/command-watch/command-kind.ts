import { basename } from 'node:path'

const INTERACTIVE_HEADS =
  /^(?:vim?|nvim|nano|emacs|pico|less|more|man|top|htop|btop|watch|ssh|mosh|tmux|screen|claude|codex|gemini|agy|opencode|aider|psql|mysql|sqlite3|redis-cli|mongosh|lazygit|tig|fzf|ftp|sftp|gdb|lldb)$/
/** They wait for input only when they get no script. */
const REPLS =
  /^(?:node|python\d*(?:\.\d+)?|ipython|irb|ruby|deno|bun|php|lua|R|julia|ghci|scala|bash|zsh|fish|sh)$/
const SETS_UP = /^(?:cd|export|source|\.|clear|pushd)$/
const SERVES =
  /\b(?:npm|pnpm|yarn|bun)(?: run)? (?:dev|start|serve|preview|watch|storybook)\b|\b(?:vite|next|nuxt|astro|remix|gatsby|wrangler|vercel|netlify|webpack|ng|expo|react-native|hugo|jekyll|docusaurus) (?:dev|serve|start|server|preview)\b|\b(?:flask run|rails s(?:erver)?|php artisan serve|manage\.py runserver|http\.server|webpack-dev-server|docker(?: |-)compose up(?! .*-d\b)|supabase functions serve|stripe listen)\b|\btail\b.* -[a-zA-Z]*[fF]\b/i
/** Servers that are started by their own name, which an install also names. */
const RUNS_SERVER =
  /(?:^|[;&|]\s*|\b(?:npx|bunx|pnpm(?: exec| dlx)?|yarn|bun|uv run|poetry run|python3? -m) )(?:-\S+ |\w+=\S* )*(?:vite(?= *(?:$|[-&|;]))|(?:nodemon|http-server|live-server|ngrok|uvicorn|gunicorn|json-server)\b)/
/** For npm, "-w" names a workspace. */
const WATCHES =
  /\s--watch(?:All)?(?=\s|$)|\b(?:tsc|rollup|webpack|babel|mocha|vitest|swc|sass|tailwindcss)\b.* -w(?=\s|$)/

/** The first that matches names the command. */
const JOBS: readonly [RegExp, string][] = [
  [/\bdeploy|\bvercel\b(?! dev)|\bfunctions deploy\b/, 'the deploy'],
  [/\bmigrat|\bdb push\b/, 'the migration'],
  [/\b(?:tests?|vitest|jest|pytest|mocha)\b/, 'the tests'],
  [/\b(?:install|ci|(?<!\bgit )add)\b(?!=)/, 'the install'],
  [/\b(?:build|tsc|make|compile|dist|package)\b/, 'the build'],
]
export const TESTS = 'the tests'

const segmentsOf = (command: string): string[][] =>
  command
    .split(/&&|\|\||[;|]/)
    .map((part) => part.split(/\s+/).filter((word) => word && !/^\w+=/.test(word)))
    .filter(([head]) => head && !SETS_UP.test(head))

/** Whether the command's last part is a program that the user works in. */
export function isInteractiveCommand(command: string): boolean {
  const words = segmentsOf(command).at(-1)
  if (!words) return false
  const [first = '', ...rest] = /^(?:npx|bunx)$/.test(words[0]!) ? words.slice(1) : words
  const head = basename(first)
  return INTERACTIVE_HEADS.test(head) || (REPLS.test(head) && rest.length === 0)
}

export const isDevServerCommand = (command: string): boolean =>
  SERVES.test(command) || RUNS_SERVER.test(command)

/** Whether the command runs until someone closes it: a server, a program in watch mode or an interactive one. */
export const isOpenEnded = (command: string): boolean =>
  isDevServerCommand(command) || WATCHES.test(command) || isInteractiveCommand(command)

/** What a command is, in words. */
export const jobOfCommand = (command: string): string =>
  JOBS.find(([pattern]) => pattern.test(command.toLowerCase()))?.[1] ?? 'the command'
