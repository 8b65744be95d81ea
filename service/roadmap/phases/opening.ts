/*
 * Turns one phase context into the steps for security, messages, payments, being found, analytics,
 * tests and launch. Signs come from the context's `files` and `packages` searches or from ready
 * lists such as `tests` and `survey.analytics`, and `step` flattens them into `found`, so one
 * match of either kind is enough. The kind of project picks the wording: `hasServer` adds the step
 * on limits, `isPhone` swaps the search steps for a store page, and `nature` and `isTool` choose
 * between two variants of a step. The record has the same seven keys for each project, so a phase
 * that does not apply has to be dropped by the caller. Each ask names the project, which the
 * roadmap test checks.
 */
import { named, type PhaseContext, type StepRule, step } from './context.ts'

/**
 * Signs that tests can run on a push: a GitHub workflow, a GitLab pipeline or a CircleCI folder.
 * Each alternative is tied to the start of the path, so `.github/workflows/test.yml` counts but
 * `packages/web/.github/workflows/test.yml` does not. The two folder patterns have no end anchor
 * and accept whatever file lies below them, while the GitLab one needs the exact name. Without a
 * match the second testing step gets an empty `found` and stays open. Keep the pattern free of the
 * `g` flag: a shared expression with it would remember its last position and could miss matches.
 */
const WORKFLOW = /^\.github\/workflows\/|^\.gitlab-ci\.yml$|^\.circleci\//

/** The steps of what it needs before and after its launch. */
export const openingSteps = ({
  name,
  survey,
  files,
  packages,
  tests,
  tools,
  isTool,
  isPhone,
  hasServer,
  nature,
}: PhaseContext): Record<
  'security' | 'notifications' | 'payments' | 'seo' | 'analytics' | 'testing' | 'launch',
  StepRule[]
> => ({
  security: [
    step(
      'Keep keys out of the code',
      'A key in a commit is public for ever.',
      `Search the files and the history of ${name} for keys, passwords and tokens. Move each one into the environment, and tell me which ones must be replaced.`,
      files(/(?:^|\/)\.gitleaks\.toml$/),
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
            packages(/helmet|rate-?limit|throttl|slowapi|limiter|secure-headers|flask-talisman/i),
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
      packages(/stripe|paddle|lemonsqueezy|polar-sh|purchases|revenuecat|paypal|mollie|braintree|expo-iap/i),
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
          files(/(?:^|\/)(?:og|opengraph|twitter|social)-?(?:image|card)?[^/]*\.(?:png|jpe?g|webp|[jt]sx)$/i),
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
      packages(/posthog|plausible|mixpanel|amplitude|analytics|^@segment\/|umami|telemetrydeck/i),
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
      tests,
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
})
