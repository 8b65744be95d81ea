/*
 * Turns what is known of a project into the steps of each phase, with the words of every request
 * and the signs that the step is done already. stepsOf takes the subject, its stack and the
 * address of the live site; toolsFor chooses the tool names for the requests, while inFolder and
 * named build the patterns that are matched against file names. What matches ends up in the found
 * list of a step, and an empty list leaves the step open. No status is set and no state is kept
 * here, so the same input gives the same steps.
 */
import type { PhaseId } from '../../src/shared/roadmap/phase-graph.ts'
import type { Stack } from './stack.ts'
import type { Subject } from './subject.ts'
import { ownReadme } from './summary.ts'

/** A step of a phase. It is done when its signs are found. */
export interface StepRule {
  /**
   * Once phaseOf has made a roadmap step of this rule, keepDates looks up its earlier date by id
   * and title together. A reworded title therefore finds no earlier date, and a done step takes
   * the new one.
   */
  title: string
  /**
   * Says why the step is worth doing. Unlike ask it never holds the project's name, so it reads
   * the same for every project that gets the step, except in launch, where tools have their own.
   */
  detail: string
  /** A request that can be handed over as it stands. */
  ask: string
  /** The files, packages or addresses that show it. */
  found: string[]
}

/**
 * Kept as a string, not as a RegExp, so that inFolder and named can append it to their own
 * patterns or take another ending in its place. String.raw keeps the backslash, without which the
 * dot would match any character. The $ ties it to the last extension, so login.ts can be a sign
 * and login.md can't.
 */
const CODE = String.raw`\.(?:[jt]sx?|mjs|vue|svelte|astro|html|py|rb|php|go|rs|swift|kt|dart)$`
/**
 * The names are alternatives for one whole folder in the path, at any depth, and the file may lie
 * deeper still. With 'api', src/api/users/list.ts matches, while src/apis/list.ts and src/api.ts
 * do not. The names go in unescaped, so they may hold regex parts such as 'routes?', and the group
 * around them keeps their bars from splitting the rest of the pattern.
 */
const inFolder = (names: string, ending = CODE) => new RegExp(`(?:^|/)(?:${names})/.*${ending}`, 'i')
/**
 * Looks at the file name alone, since [^/]* can't cross a slash, and the word may stand anywhere
 * in it. With 'session', src/useSession.ts matches and src/session/index.ts does not. The openapi
 * step passes its own ending, because a file such as docs/openapi.yaml would fail the one for
 * code.
 */
const named = (names: string, ending = CODE) => new RegExp(`(?:^|/)[^/]*(?:${names})[^/]*${ending}`, 'i')
/**
 * Anchored to the root of the project, so a workflow folder inside a nested package is no sign.
 * For GitHub and CircleCI whatever lies in the folder counts, for GitLab just the one file.
 */
const WORKFLOW = /^\.github\/workflows\/|^\.gitlab-ci\.yml$|^\.circleci\//

/** The words for the tools that fit the project, so that each ask names the right one. */
function toolsFor(framework: string, { has }: Subject) {
  // Compares the whole name, with its capitals, so it has to agree with the framework names that
  // the stack carries. A Python framework under a name not listed here would get the words for
  // Swift, Node or neither.
  const isPython = /^(?:Django|FastAPI|Flask|Streamlit|Python)$/.test(framework)
  // A prefix is enough here, so Swift and SwiftUI both count. Besides pick, this also decides the
  // name of the settings file below.
  const isSwift = /^Swift/.test(framework)
  // Asks the subject and not the framework, so a project with an unknown framework still gets the
  // Node words. The anchors leave out a package.json in a subfolder.
  const isNode = has(/^package\.json$/)
  // The order settles mixed projects: a Django project that also has a package.json gets the
  // Python words. Where no other is given, the result is '' and the request has to read well
  // without it. That is why the words for tests and audit begin with a space: "Add tests with
  // pytest for the main path" shrinks to "Add tests for the main path", with no gap left over.
  const pick = (python: string, swift: string, node: string, other = '') =>
    isPython ? python : isSwift ? swift : isNode ? node : other
  // Only used when neither Supabase nor Firebase is found. The words must fit after "with" in the
  // request: a Flask project reads "Add sign-in to … with sessions and hashed passwords".
  const ownSignIn = pick(
    'sessions and hashed passwords',
    'Sign in with Apple',
    'Better Auth',
    'a proven library',
  )
  // A service that the project already uses comes before the choice by language, so a Python
  // project with Supabase is sent to Supabase for its data, not to SQLite. With both services
  // present, Supabase Auth wins. The settings names must go on matching the pattern of the step
  // that names the settings: .env.example fits its first part and Config.example.xcconfig its
  // last. If they stopped matching, that step would stay open after its own request was carried
  // out.
  return {
    tests: pick(' with pytest', ' with XCTest', has(/^jest$/) ? ' with Jest' : ' with Vitest'),
    audit: pick(' with pip-audit', ' against their latest releases', ' with npm audit'),
    validation: pick('Pydantic', 'Codable', 'Zod', 'one common check'),
    data: has(/supabase/) ? 'Supabase' : pick('SQLite', 'SwiftData', 'Postgres', 'SQLite'),
    signIn: has(/supabase/) ? 'Supabase Auth' : has(/firebase/) ? 'Firebase Auth' : ownSignIn,
    registry: pick('PyPI', 'the Swift Package Index', 'npm', 'its registry'),
    settings: isSwift ? 'Config.example.xcconfig' : '.env.example',
  }
}

/** A folder without files has to be told first what it becomes. */
const emptyFolderSteps = (name: string): StepRule[] => [
  {
    title: 'Write the plan on one page',
    detail: 'What it does, for whom, and what the first version leaves out.',
    ask: `The folder of the project ${name} is still empty. Ask me what it should become, then write a one-page PLAN.md in it.`,
    found: [],
  },
  {
    title: 'Start the project',
    detail: 'A first version that runs, however small.',
    ask: `Read the PLAN.md of ${name}, choose tools that fit it, and start the project with a first version that runs.`,
    found: [],
  },
]

/** Lists the steps of every phase that fits this kind of project. */
export function stepsOf(
  subject: Subject,
  { assessed, surface, hasServer, nature }: Stack,
  site: string | null,
): Record<PhaseId, StepRule[]> {
  // files, packages and has are called without their object from here on, so they can't rely on
  // this. The first two give lists of signs for found, while has only answers a question and
  // steers the wording.
  const { name, survey, files, packages, has } = subject
  // May be 'unknown', which must not reach a request as it stands. The git step writes "the
  // project" in its place, and the host step does the same for an unknown hosting with "the host
  // that fits it best".
  const { framework } = assessed
  // Changes the wording of requests only. No tool name is used as a sign, so a project that chose
  // another tool can still have the step done.
  const tools = toolsFor(framework, subject)
  // Gives tools their own steps in ui, backend, hosting and launch. The backend step drops its
  // first match with slice(1), so one source file is not enough: src/parse.py alone gives [], and
  // with src/format.py after it the list is ['src/format.py'] and the step counts as done.
  const isTool = surface === 'tool'
  // Changes the plan phase alone. The other phases are listed for an empty folder too, and with no
  // files their file patterns have nothing to match. assessFolder uses the same test to set the
  // stage to 'idea'.
  const isEmpty = survey.files.length === 0
  // Can't be true together with isTool, as both compare the same surface. It chooses the steps of
  // hosting and seo, and the wording of the accessibility and notification requests.
  const isPhone = surface === 'phone'
  // Each list after ask is one kind of sign, and flat() joins them, so the signs are alternatives:
  // no packages and one theme file, [] and ['src/theme.css'], make the step done. Duplicates may
  // stay, because phaseOf removes them. Their order matters there, as it keeps only the first few
  // as evidence.
  const step = (title: string, detail: string, ask: string, ...found: string[][]): StepRule => ({
    title,
    detail,
    ask,
    found: found.flat(),
  })

  // The Record type asks for a list for each PhaseId, so phases that don't suit the project get
  // steps as well, and keepApplicable can drop them by nature later. The order of the keys is
  // free, since phasesOf follows PHASE_GRAPH, but the order inside a list is not: phaseOf numbers
  // ids by position. That is why the steps that depend on hasServer stand last in functions and
  // security, where they shift no other id. An empty branch adds nothing to the commit sign, which
  // otherwise reads like "The commit 1a2b3c4d on main".
  return {
    plan: isEmpty
      ? emptyFolderSteps(name)
      : [
          step(
            'Say what it is for',
            'A README tells you, and everybody who helps, what the project does.',
            `Read the code of ${name} and write a README.md that says in plain words what it does, who it is for and how to start it.`,
            ownReadme(survey) ? files(/^readme(?:\.\w+)?$/i) : [],
          ),
          step(
            'Write down what comes next',
            'Three small goals are enough.',
            `Look at what ${name} can do today and write a short PLAN.md with the next three features, each with what it needs.`,
            files(/^(?:docs\/)?(?:plan|roadmap|todo|backlog|changelog|spec|prd)\w*\.\w+$/i),
          ),
        ],
    version_control: [
      step(
        'Start a history',
        'With git you can go back to any earlier state.',
        `Set up git in ${name}: write a .gitignore that fits ${framework === 'unknown' ? 'the project' : framework}, make sure no keys are included, and make the first commit.`,
        survey.commit
          ? [`The commit ${survey.commit.slice(0, 8)}${survey.branch && ` on ${survey.branch}`}`]
          : [],
      ),
      step(
        'Keep a copy elsewhere',
        'The code then survives this computer.',
        `Create a private repository for ${name} on GitHub with the gh command, and push the current branch to it.`,
        survey.repository ? [survey.repository] : [],
      ),
    ],
    ui: isTool
      ? [
          step(
            'Give it a clear way in',
            'A command with help, or one documented function.',
            `Give ${name} one clear entry: a command with --help that explains its options, or one exported function with an example.`,
            files(/(?:^|\/)(?:cli|__main__|main|index|lib|mod)\.\w+$|(?:^|\/)bin\/|^cmd\//),
          ),
        ]
      : [
          step(
            'Build the main screen',
            'The one that people see first.',
            `Build the main screen of ${name}, with real content in place of the template's.`,
            files(
              /(?:^|\/)(?:pages|app|views?|screens?|routes|templates)\/.*\.(?:[jt]sx|vue|svelte|astro|html|erb|swift|dart)$/i,
            ),
            files(
              /(?:^|\/)(?:App|index|ContentView|[A-Z]\w*View|[A-Z]\w*Screen|main)\.(?:[jt]sx|vue|svelte|html|swift|kt|dart)$/,
            ),
          ),
          step(
            'Keep the look in one place',
            'Colours and sizes that are named once stay the same everywhere.',
            `Collect the colours, fonts and spacings of ${name} in one place and use them on every screen.`,
            packages(
              /^(?:tailwindcss|@mui\/material|@chakra-ui\/react|antd|bootstrap|styled-components|@radix-ui\/themes|nativewind)$/,
            ),
            files(
              /(?:^|\/)(?:theme|tokens|styles?|globals?|variables|colou?rs)\.(?:css|s[ac]ss|less|[jt]s|swift|dart)$|\.xcassets\/AccentColor/i,
            ),
          ),
        ],
    backend: isTool
      ? [
          step(
            'Keep the logic apart from the way in',
            'Code that reads no arguments and prints nothing is easy to test and to reuse.',
            `Move the logic of ${name} into modules that read no arguments and print nothing, and keep the command thin.`,
            files(/^(?:src|lib|pkg|internal|Sources)\/.+\/?.+\.\w+$/).slice(1),
          ),
        ]
      : [
          step(
            'Keep the data',
            'What people enter has to be there when they come back.',
            `Add a place for the data of ${name} with ${tools.data}: the tables that it needs, and the code that reads and writes them.`,
            packages(
              /supabase|firebase|prisma|drizzle|^pg$|postgres|psycopg|asyncpg|mysql|mongo|sqlite|sqlalchemy|sqlmodel|convex|neondatabase|typeorm|sequelize|realm|^django$|^rails$|gorm|sqlx|diesel|async-storage/i,
            ),
            files(/\.xcdatamodeld\/|(?:^|\/)(?:models|schema)\.(?:py|[jt]s|prisma|rb)$/),
          ),
          step(
            'Write changes of the data down',
            'Migrations bring every copy of the database to the same shape.',
            `Set up migrations for the database of ${name}, write the first one from the tables as they are, and say in the README how to run them.`,
            files(
              /(?:^|\/)(?:migrations?|alembic|versions)\/|(?:^|\/)schema\.(?:prisma|sql|rb)$|\.xcdatamodeld\//i,
            ),
          ),
        ],
    ux: [
      step(
        'Show loading, empty and failed states',
        'People should never wonder whether something still happens.',
        `Go through the screens of ${name} and show a clear state while data loads, when there is none, and when a request fails.`,
        files(named('loading|skeleton|empty-?state|error-?boundary|not-?found|404|error')),
      ),
      step(
        'Make it usable for everyone',
        'By keyboard, with large text and with a screen reader.',
        isPhone
          ? `Check the screens of ${name} with VoiceOver labels and the largest text size in the simulator, and mend what is cut off or unnamed.`
          : `Check every screen of ${name} by keyboard and for missing labels and weak contrast, and mend what you find.`,
        packages(/a11y|axe|^@radix-ui\/|^@headlessui\/|^react-aria|^@react-aria\/|^@base-ui/),
        files(named('accessib|a11y')),
      ),
    ],
    functions: [
      step(
        'Answer the first request',
        'Work that must not run on the user’s device belongs on a server.',
        `Add the first server function of ${name}: one request that does its main work, with an answer for bad input.${has(/supabase/) && !hasServer ? ' Make it a Supabase Edge Function.' : ''}`,
        hasServer
          ? files(inFolder('api|functions|routes?|routers?|controllers|handlers|server|backend'))
          : [],
        hasServer ? files(/(?:^|\/)(?:server|app|main|index|views|urls)\.(?:[jt]s|mjs|py|go|rb|rs)$/) : [],
      ),
      ...(hasServer
        ? [
            step(
              'Check what comes in',
              'A request from outside can hold anything.',
              `Check the input of every request that ${name} takes with ${tools.validation}, and answer bad input with a clear 400.`,
              packages(
                /^(?:zod|joi|yup|valibot|ajv|superstruct|class-validator|express-validator|pydantic|fastapi|marshmallow|arktype|validator)$/,
              ),
            ),
          ]
        : []),
    ],
    auth: [
      step(
        'Let people sign in',
        'So that each one finds their own things again.',
        `Add sign-in to ${name} with ${tools.signIn}: the form, the session and a way to leave.`,
        packages(
          /clerk|next-auth|^@auth\/|better-auth|lucia|passport|supertokens|jsonwebtoken|^jose$|iron-session|pyjwt|python-jose|passlib|allauth|flask-login|devise|auth0|bcrypt/i,
        ),
        files(named('auth|login|log-in|sign-?in|session')),
      ),
      step(
        'Protect what is private',
        'Every request for private data has to check who asks.',
        `List the pages and requests of ${name} that need a signed-in user, and refuse all others in one common place.`,
        files(named('middleware|guard|protected|require-?(?:auth|user|login)|permissions?|polic(?:y|ies)')),
      ),
    ],
    apis: [
      surface === 'server'
        ? step(
            'Describe the requests',
            'Whoever calls them can then do without the code.',
            `Describe every request that ${name} answers in an openapi.yaml, with an example for each.`,
            files(named('openapi|swagger', String.raw`\.\w+$`)),
            packages(/swagger|openapi|^fastapi$|drf-spectacular|^@trpc\/|graphql/i),
          )
        : step(
            'Connect the first outside service',
            'Use what others run well, such as mail, maps or a model.',
            `Look at what ${name} does and connect the one outside service that would help it most. Tell me which one before you add it.`,
            packages(
              /^(?:openai|@anthropic-ai\/sdk|anthropic|stripe|@stripe\/.+|resend|twilio|axios|ky|got|requests|httpx|octokit|googleapis|alamofire|reqwest|aiohttp|@supabase\/.+|firebase)$/i,
            ),
          ),
      step(
        'Name the settings that it needs',
        'A list without values helps the next computer and leaks nothing.',
        `Find every setting that ${name} reads from the environment and list the names in ${tools.settings}, with a comment each and without values.`,
        files(
          /(?:^|\/)\.env\.(?:example|sample|template)$|(?:^|\/)(?:env|config|settings)\.(?:[jt]s|py|swift)$|\.xcconfig$/,
        ),
      ),
    ],
    hosting: isTool
      ? [
          step(
            'Publish it',
            'Then others install it with one command.',
            `Prepare ${name} for ${tools.registry}: name, version, licence and the files that belong in it. Build the package and try it in an empty folder, but don't publish it yet.`,
            files(/^\.github\/workflows\/[^/]*(?:publish|release)[^/]*$/i),
          ),
        ]
      : isPhone
        ? [
            step(
              'Prepare a build for testers',
              'Other people can then try it on their phones.',
              `Set ${name} up for test builds: version, icon, signing settings and a script that makes an archive.`,
              files(/(?:^|\/)(?:fastlane\/|eas\.json$|ExportOptions\.plist$|ci_scripts\/)/),
            ),
          ]
        : [
            step(
              'Prepare it for a host',
              'The host has to know how to build and start it.',
              `Prepare ${name} for ${assessed.hosting === 'unknown' ? 'the host that fits it best' : assessed.hosting}: the configuration file, the build command and the settings that it needs. Run the build once and tell me what is left to do.`,
              files(
                /(?:^|\/)(?:vercel\.json|netlify\.toml|wrangler\.(?:toml|jsonc?)|render\.yaml|fly\.toml|railway\.\w+|firebase\.json|Procfile|Dockerfile|(?:docker-)?compose\.ya?ml|CNAME|app\.yaml)$|^\.github\/workflows\/[^/]*(?:deploy|pages)[^/]*$/i,
              ),
              assessed.hosting !== 'unknown' && survey.sites.length > 0 ? survey.sites.slice(0, 1) : [],
            ),
            step(
              'Bring it online',
              'An address that anybody can open.',
              `Deploy ${name} to its host, open the address that it gives, and check that the main page works.`,
              site ? [site] : [],
            ),
          ],
    security: [
      step(
        'Keep keys out of the code',
        'A key in a commit is public for ever.',
        `Search the files and the history of ${name} for keys, passwords and tokens. Move each one into the environment, and tell me which ones must be replaced.`,
        files(/(?:^|\/)\.env\.(?:example|sample|template)$|(?:^|\/)\.gitleaks\.toml$|\.xcconfig$/),
      ),
      step(
        'Watch the packages',
        'Holes are found in old versions every week.',
        `Check the packages of ${name}${tools.audit}, update what is unsafe, run its tests, and add a dependabot.yml that keeps watch.`,
        files(/^\.github\/dependabot\.ya?ml$|(?:^|\/)renovate\.json5?$|codeql|snyk/i),
      ),
      ...(hasServer
        ? [
            step(
              'Slow down misuse',
              'Limits keep one caller from stopping everybody else.',
              `Add rate limits and safe headers to the requests of ${name}, the strictest ones for signing in.`,
              packages(/helmet|rate-?limit|throttl|slowapi|limiter|secure-headers|^cors$|flask-talisman/i),
            ),
          ]
        : []),
    ],
    notifications: [
      nature === 'marketing_site'
        ? step(
            'Let visitors write to you',
            'A form or an address that reaches you.',
            `Add a contact form to ${name} that checks its fields and tells the visitor that the message was sent.`,
            files(named('contact|newsletter|subscribe')),
          )
        : step(
            'Tell people what happened',
            'A message brings them back at the right moment.',
            `Find the one event in ${name} that people would want to hear of, and send them ${isPhone ? 'a notification' : 'an e-mail'} about it.`,
            packages(
              /resend|nodemailer|postmark|sendgrid|mailgun|twilio|web-push|onesignal|expo-notifications|knock|novu|fastapi-mail|react-email|action_?mailer|firebase\/messaging/i,
            ),
            files(named('notif|mailer|e?mails?')),
          ),
    ],
    payments: [
      step(
        'Take a payment',
        'First with test cards only.',
        `Add a checkout to ${name} in test mode, with one product and a page for each outcome.`,
        packages(
          /stripe|paddle|lemonsqueezy|polar-sh|purchases|revenuecat|paypal|mollie|braintree|expo-iap/i,
        ),
        files(/\.storekit$|(?:^|\/)[^/]*(?:checkout|billing|payments?)[^/]*\.\w+$/i),
      ),
    ],
    seo: isPhone
      ? [
          step(
            'Write the text of its store page',
            'Name, subtitle, description and keywords decide who finds it.',
            `Write the store name, subtitle, description and keywords of ${name} into docs/store-page.md.`,
            files(/(?:^|\/)fastlane\/metadata\/|store-page|app-?store/i),
          ),
        ]
      : [
          step(
            'Give links a title and a picture',
            'So a shared link shows what it leads to.',
            `Give every page of ${name} a title, a description and a preview picture for shared links.`,
            packages(/next-seo|react-helmet|@unhead|astro-seo|gatsby-plugin-react-helmet|django-meta/),
            files(
              /(?:^|\/)(?:og|opengraph|twitter|social)-?(?:image|card)?[^/]*\.(?:png|jpe?g|webp|[jt]sx)$/i,
            ),
          ),
          step(
            'Tell search engines about its pages',
            'A sitemap lists them, robots.txt names what to leave out.',
            `Add a sitemap and a robots.txt to ${name}, made from its real pages.`,
            files(/(?:^|\/)(?:robots|sitemap)\.\w+$/i),
            packages(/sitemap/),
          ),
        ],
    analytics: [
      step(
        'Count what people do',
        'The visits, and the one action that matters most.',
        `Add analytics to ${name} that respect its visitors: count the views and the one action that matters most.`,
        survey.analytics,
        packages(/posthog|plausible|mixpanel|amplitude|analytics|segment|umami|telemetrydeck/i),
      ),
      step(
        'Hear of errors first',
        'Before your users have to tell you.',
        `Report the errors of ${name} to an error tracker, without personal data, and test it with one error on purpose.`,
        packages(/sentry|bugsnag|rollbar|honeybadger|crashlytics|logfire|opentelemetry/i),
      ),
    ],
    testing: [
      step(
        'Test what matters most',
        'One good test of the main path finds most breaks.',
        `Add tests${tools.tests} for the main path of ${name} and its most likely failure, and run them.`,
        subject.tests,
      ),
      step(
        'Run the tests on every push',
        'Then nobody has to remember it.',
        `Add a GitHub workflow to ${name} that installs it, builds it and runs its tests on every push.`,
        files(WORKFLOW),
      ),
    ],
    launch: [
      step(
        isTool ? 'Say how others may use it' : 'Say what happens with people’s data',
        isTool ? 'Without a licence nobody may.' : 'Visitors and stores ask for it.',
        isTool
          ? `Add a LICENSE to ${name}. Ask me which one, and explain the usual choices in a sentence each.`
          : `Read what ${name} stores about people and write a privacy page that says so in plain words.`,
        files(
          isTool
            ? /^licen[cs]e(?:\.\w+)?$/i
            : /(?:^|\/)(?:privacy|terms|imprint|legal)[\w-]*(?:\/[^/]+)?\.(?:html|mdx?|[jt]sx|vue|svelte|astro|txt)$/i,
        ),
      ),
      step(
        'Tell what is new',
        'The first entry is the launch itself.',
        `Write a CHANGELOG.md for ${name} from its commits, with the first version on top.`,
        files(/^(?:docs\/)?(?:changelog|changes|history|releases?)(?:\.\w+)?$/i),
      ),
    ],
  }
}
