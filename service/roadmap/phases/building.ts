import { inFolder, named, type PhaseContext, type StepRule, step } from './context.ts'

/** The steps of what makes the project work for other people. */
export const buildingSteps = ({
  name,
  survey,
  files,
  packages,
  tools,
  isTool,
  isPhone,
  hasServer,
  surface,
  site,
  assessed,
}: PhaseContext): Record<'ux' | 'functions' | 'auth' | 'apis' | 'hosting', StepRule[]> => ({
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
      `Add the first server function of ${name}: one request that does its main work, with an answer for bad input.${tools.usesSupabase && !hasServer ? ' Make it a Supabase Edge Function.' : ''}`,
      hasServer ? files(inFolder('api|functions|routes?|routers?|controllers|handlers|server|backend')) : [],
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
      files(named('auth(?!or)|(?<!b|dia|cata)log-?in|(?<!de|as)sign-?in|session')),
    ),
    step(
      'Protect what is private',
      'Every request for private data has to check who asks.',
      `List the pages and requests of ${name} that need a signed-in user, and refuse all others in one common place.`,
      files(
        named(
          'middleware|guard|protected|require-?(?:auth|user|login)|permissions?|(?<!(?:privacy|cookie)[_-]?)polic(?:y|ies)',
        ),
      ),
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
          {
            ...step(
              'Bring it online',
              'An address that anybody can open.',
              `Deploy ${name} to its host, open the address that it gives, and check that the main page works.`,
              site ? [site] : [],
            ),
            isVerified: true,
          },
        ],
})
