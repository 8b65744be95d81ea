/*
 * Decides how the package managers, test runners and linters of Ruby and PHP are judged, with the
 * same kind of table as the Python rules. Subcommands that only report are told apart from those
 * that run project code, install or publish. "bundle exec" and the run commands of composer go
 * through runsNext, so the program behind them is judged by its own rule.
 */
import { rulesFor } from '../context.ts'
import { runsNext } from './python.ts'
import { asks, builds, commands, installs, reads } from './table.ts'

const PUBLISHES = asks('publishes a package')
const PACKAGE = /^(?:[\w.-]+\/)?[\w.-]+(?::[\w.^~*|<>= -]+)?$/
/**
 * Both the Ruby and the PHP entry of test and lint tools use this list, so an option added for one
 * program is accepted for the others as well.
 */
const TESTS = `-vfwacAP -e:f=t=c< -b --format= --tag= --example: --filter: --color --no-color --seed= --fail-fast --order= --only= --except= --config< --autocorrect
  --autocorrect-all --auto-correct --parallel --profile? --coverage? --testsuite= --group= --exclude-group= --stop-on-failure --verbose --testdox --out> --display-deprecations
  --level= --memory-limit= --test --dirty --dry-run --diff --standard= --allow-risky= --no-progress --compact`

/**
 * In read-only mode, ruleVerdict asks projectChoosesProgram before it uses these rules, so even
 * "composer show" is refused once an installed package is a composer plugin.
 */
export const RUBY_AND_PHP_RULES = rulesFor({
  gem: commands('', {
    'list info search which environment env outdated contents specification dependency': reads(
      '-radl -a --remote --local --all --exact --versions',
    ),
    build: builds('-o>'),
    'push yank owner signin signout': PUBLISHES,
    '*': asks('installs Ruby gems on your Mac'),
  }),
  'bundle bundler': commands('', {
    // The Gemfile is code, and composer loads the plugins of the project.
    'list info show outdated check platform version doctor': builds(
      '--path --name-only --strict --only-explicit',
    ),
    exec: runsNext,
    'add install update lock remove clean binstubs': installs(
      '-j= --jobs= --retry= --quiet --path= --group= --local --without= --with= --full-index --conservative --all --version= --skip-install --frozen --deployment',
      { match: PACKAGE },
    ),
    config: commands('', { 'list get': reads() }),
    '': installs(),
  }),
  'rspec rubocop standardrb minitest cucumber brakeman erb_lint reek': builds(TESTS),
  'phpunit pest phpstan pint psalm phpcs phpcbf php-cs-fixer paratest': builds(TESTS),
  jekyll: commands('', {
    'serve build clean doctor s b': builds(
      '-Ilwdp=P=H= --incremental --livereload --watch --drafts --port= --host=',
    ),
  }),
  composer: commands('-nqv --no-interaction --quiet --no-ansi', {
    'show info outdated licenses validate why depends prohibits diagnose check-platform-reqs audit suggests fund search':
      reads(
        '-loiDNt --installed --latest --outdated --direct --tree --name-only --format= --strict --no-dev',
      ),
    'install require update remove dump-autoload dumpautoload': installs(
      '-ownWnqv --dev --no-dev --optimize-autoloader --no-interaction --prefer-dist --no-scripts --with-all-dependencies --no-progress --classmap-authoritative --ignore-platform-reqs --optimize --dry-run',
      { match: PACKAGE },
    ),
    'exec run run-script': runsNext,
    test: builds(),
    global: asks('installs software globally on your Mac'),
    '': reads(),
  }),
})
