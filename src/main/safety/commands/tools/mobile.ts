/*
 * Decides what Flutter, Dart and CocoaPods commands may do, by a table of subcommands for each
 * program. Both flutter and dart use the same table for "pub". Builds, cleans and pod installs
 * also carry a repair verdict with a fixed key, which is combined with the verdict on their
 * options.
 */
import { type Rule, rulesFor } from '../context.ts'
import { repair, worst } from '../verdict.ts'
import { asks, builds, commands, edits, installs, reads } from './table.ts'

const GLOBAL = asks('installs software globally on your Mac')
const BUILD = `-vdt=j= -d= --device-id= --release --debug --profile --flavor= --target= --dart-define=* --verbose --no-pub --coverage
  --name: --plain-name: --build-number= --build-name= --no-codesign --split-per-abi --obfuscate --split-debug-info> --web-renderer=
  --web-port= --hot --no-fatal-infos --fatal-infos --fix --apply --dry-run --set-exit-if-changed --line-length= --output> -o>
  --reporter= --concurrency= --tags= --platform= --simulator --update-goldens`

/**
 * Adds a repair verdict to that of the rule, and the worse of the two counts. The key is a
 * constant, so "flutter run" and "flutter run --release" share one, whatever their options.
 */
const repairs =
  (kind: 'install' | 'native-build' | 'clean', key: string, rule: Rule): Rule =>
  (call) =>
    worst(repair(kind, key), rule(call))

const POD_INSTALLS = installs(
  '--repo-update --verbose --silent --deployment --clean-install --project-directory=',
)

/**
 * Packages to add may carry a version, as in "dev:lints:^2.0.0". An address does not match,
 * because the part after the colon has no room for a slash.
 */
const pub = commands('', {
  publish: asks('publishes a package'),
  global: GLOBAL,
  'get add remove upgrade downgrade': installs('--dev --offline --no-example --major-versions --dry-run', {
    match: /^(?:dev:)?[\w-]+(?::[\w.^<>= ]+)?$/,
  }),
  'deps outdated': reads('--json --no-dev-dependencies --style='),
  run: builds(),
})

export const MOBILE_RULES = rulesFor({
  flutter: commands('-v --verbose --no-color --version', {
    'doctor devices': reads('-v --verbose --machine'),
    pub,
    run: repairs('native-build', 'flutter run', builds(BUILD)),
    clean: repairs('clean', 'flutter clean', edits()),
    'build test analyze format gen-l10n attach drive assemble': builds(BUILD),
    emulators: builds('--launch='),
    create: edits('-ea=i=t= --empty --org= --project-name= --platforms= --template=', {
      // The operands of "create" are the folders it fills, so they are what is judged as written.
      writes: (folders) => folders,
    }),
    'config channel upgrade downgrade': GLOBAL,
    install: asks('installs an app on a device'),
  }),
  dart: commands('--version', {
    pub,
    'run test compile analyze format fix create': builds(BUILD),
    info: reads(),
  }),
  pod: commands('--version --silent --verbose', {
    trunk: asks('publishes a pod'),
    install: repairs('install', 'pod install', POD_INSTALLS),
    update: repairs('install', 'pod update', POD_INSTALLS),
    'outdated env list': reads('--no-repo-update'),
    '': repairs('install', 'pod install', installs()),
  }),
})
