import { type Rule, rulesFor } from '../context.ts'
import { asks, commands, reads } from './table.ts'

const SOFTWARE = asks('installs or removes software on your Mac')
const LISTS = reads(
  `-1vqf --versions --cask --formula --formulae --casks --json? --verbose --installed --tree --desc --full-name --pinned --greedy --quiet
  --upgradable --all-versions --name-only --all --eval-all --include-build --source --id= --exact -e --local-only --recursive -a`,
  // brew runs a formula that is given as a file, and downloads the tap that is part of a name.
  { match: /^(?![./~])(?!.*\.rb$)(?!(?!homebrew\/).*\/.*\/)/ },
)

/** A package manager of the whole computer. Only its listings need no question. */
const manager = (reading: string, more: Record<string, Rule> = {}): Rule =>
  commands('--version --prefix? --cellar? --repository --cache', { [reading]: LISTS, '*': SOFTWARE, ...more })

/** Package managers of the computer itself. */
export const SOFTWARE_RULES = rulesFor({
  brew: manager(
    'list ls info search outdated deps uses config doctor leaves desc log cat formulae casks missing tap-info commands',
    {
      services: commands('', { 'list info': reads('--json'), '*': SOFTWARE }),
      tap: commands('', { '*': SOFTWARE }),
    },
  ),
  'apt apt-get aptitude': manager('list show search policy depends rdepends changelog'),
  'dnf yum zypper': manager('list info search check-update repolist history'),
  apk: manager('list info search policy'),
  snap: manager('list info find'),
  flatpak: manager('list info search remotes'),
  port: manager('installed list info search outdated contents'),
  mas: manager('list search outdated info account'),
  winget: manager('list show search source'),
  choco: manager('list info search outdated'),
  scoop: manager('list info search status'),
  pacman: reads('-QSisloeqm'),
  'asdf mise': manager('current list where which latest plugins ls doctor', { 'exec x': SOFTWARE }),
  // "use" only changes the shell in which it runs.
  nvm: manager('ls list current which ls-remote version use'),
  'pyenv rbenv nodenv': manager('versions version which root whence local', {
    local: reads('', { match: /^(?!)/ }),
  }),
})
