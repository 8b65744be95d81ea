import { ownReadme } from '../summary.ts'
import { type PhaseContext, type StepRule, step } from './context.ts'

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

/** The steps of the plan, the history, the screens and the data. */
export const foundationSteps = ({
  name,
  survey,
  files,
  packages,
  framework,
  tools,
  isTool,
}: PhaseContext): Record<'plan' | 'version_control' | 'ui' | 'backend', StepRule[]> => ({
  plan:
    survey.files.length === 0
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
      survey.repository ? [survey.repository] : survey.hasRemote ? ['A remote repository'] : [],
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
})
