import type { Environment } from '../../blocked-folders/windows-paths.ts'
import type { PolicyState } from '../context.ts'
import { names } from '../shell/word.ts'
import { allow, ask, type Verdict } from '../verdict.ts'

/** Variables that name no program, library, server or settings file to any tool. */
const PLAIN =
  names(`NODE_ENV CI PORT HOST DEBUG VERBOSE LOG_LEVEL LOGLEVEL RUST_LOG RUST_BACKTRACE TZ LANG LANGUAGE TERM COLUMNS LINES
  NO_COLOR FORCE_COLOR CLICOLOR CLICOLOR_FORCE GOOS GOARCH GOARM CGO_ENABLED GO111MODULE PYTHONUNBUFFERED PYTHONDONTWRITEBYTECODE
  PYTHONHASHSEED RAILS_ENV RACK_ENV FLASK_ENV FLASK_DEBUG APP_ENV MIX_ENV ASPNETCORE_ENVIRONMENT DOTNET_ENVIRONMENT
  DB URL TOKEN SEED COUNT LIMIT DATABASE_URL REDIS_URL PGPASSWORD PGUSER PGDATABASE MYSQL_PWD VIRTUAL_ENV MODE BUILD_TYPE VERSION MACOSX_DEPLOYMENT_TARGET`)
/** What a project reads itself. Frontend tools copy the ones with a prefix into the pages. */
const OF_PROJECT =
  /^(?:LC_|REACT_APP_|NEXT_PUBLIC_|VITE_|VUE_APP_|EXPO_PUBLIC_|NUXT_PUBLIC_)\w+$|^[A-Z]\w*_(?:URL|PORT|HOST|KEY|ID|NAME|ENV|MODE|LEVEL|TOKEN|SECRET|REGION|TIMEOUT|DEBUG|ENABLED|DISABLED|COUNT|SIZE|LIMIT|USER|PASSWORD|DB|VERSION|TEST|TESTS)$/
/** Tools that take their programs, servers and settings from variables with these names. */
const OF_TOOL =
  /^(?:GIT|SSH|GPG|NPM|YARN|PNPM|BUN|DENO|NODE|PIP|UV|POETRY|PDM|CONDA|PYTHON|CARGO|RUST\w*|GEM|BUNDLE|RUBY|PERL\w*|PHP|COMPOSER|HOMEBREW|DOCKER|COMPOSE|KUBE\w*|HELM|AWS|AZURE|GOOGLE|CLOUDSDK|TF|PULUMI|GH|GITHUB|GITLAB|CURL|WGET|LD|DYLD|BASH|ZSH|JAVA|JDK|MAVEN|GRADLE|CMAKE|MAKE|DOTNET|ELECTRON|PLAYWRIGHT|XDG|LESS|MAN|PG|MYSQL|SUDO|CC|CXX|LIBRARY|SHELL|HISTORY|NIX|ANDROID)_/
/** These change what runs, or where, even with a value such as "1". */
const WITH_ANY_VALUE =
  /^(?:[CF]?D?PATH|HOME|TMPDIR|O?L?D?PWD|IFS|ENV|SHELL|ZDOTDIR|PS[0-4]|R?PROMPT\w*|BASH_?\w*|L?D?_PRELOAD|NODE_TLS\w*|GIT_SSL\w*|PIP_\w+|npm_config_\w+|YARN_\w+|POSIXLY_CORRECT|PYTHONINSPECT|\w*NULLCMD)$/i
const SWITCH = /^(?:\d{0,6}|true|false|yes|no|on|off|test|testing|dev|development|prod|production|staging)$/i
/** Lower-case variables that a shell or a tool reads. All others are the line's own. */
const READ_BY_SHELL =
  /^(?:(?:cd|f|man|mail|module_)?path|prompt|psvar|watch|fignore|histchars|argv|status|options|functions|aliases|commands|parameters|modules|dirstack|nullcmd|readnullcmd|(?:name|user)ddirs|\w*_proxy|npm_\w+)$/

/** In a script, which the user's own zsh doesn't run, "path" is an ordinary name. */
const READ_BY_TOOLS = /_proxy$|^npm_/

/** The options of node that load no code. */
const NODE_OPTIONS =
  /^(?: ?--(?:max-old-space-size=\d+|no-warnings|enable-source-maps|trace-warnings|inspect|experimental-vm-modules|openssl-legacy-provider))+$/

const isPlain = (name: string, value: string, isOfScript: boolean) =>
  (name === 'NODE_OPTIONS' && NODE_OPTIONS.test(value)) ||
  PLAIN.has(name) ||
  (SWITCH.test(value) && !WITH_ANY_VALUE.test(name) && /^\w+$/.test(name)) ||
  (OF_PROJECT.test(name) && !OF_TOOL.test(name)) ||
  (/^[a-z_][a-z\d_]*$/.test(name) && !(isOfScript ? READ_BY_TOOLS : READ_BY_SHELL).test(name)) ||
  // One letter is a variable of the line, as in "for F in …".
  /^[A-Z]$/.test(name)

/** Variables with such names often hold options or programs, or a file that the shell writes. */
const HOLDS_PROGRAM =
  /^(?:HIST|MAIL|ZLE|SPROMPT|RPS)|(?:OPTS?|OPTIONS|FLAGS|ARGS|CMD|COMMAND|EDIT(?:OR)?|VISUAL|PAGER|BROWSER|PROXY|FILE|PATH|RC)$/

/**
 * Many variables make a command load or start other programs, or move the paths that the policy resolves. `exported` are
 * those that the shell's environment holds: any other one stays in the shell when the line only sets it.
 */
export function judgeVariables(
  variables: Iterable<readonly [name: string, value: string]>,
  {
    project = false,
    scriptFolder,
    exported,
  }: Pick<PolicyState, 'project' | 'scriptFolder'> & { exported?: Environment } = {},
): Verdict {
  const isOfScript = (name: string) =>
    (project || (exported && !(name in exported) && !OF_TOOL.test(name) && !HOLDS_PROGRAM.test(name))) &&
    /^\w+$/.test(name) &&
    !WITH_ANY_VALUE.test(name)
  const isInScript = scriptFolder !== undefined
  // In the user's shell, what stands in the brackets of "seen[$name]=1" may run.
  const names = [...variables].map(([name, value]) => [isInScript ? name.replace(/\[.*/s, '') : name, value])
  const found = names.find(([name, value]) => !isOfScript(name!) && !isPlain(name!, value!, isInScript))
  return found ? ask(`sets ${found[0]}, which can change what other commands run`) : allow()
}
