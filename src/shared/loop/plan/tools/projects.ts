/*
 * Tells the planner how to inspect, explain and repair the user's projects and their git
 * repositories. The step's `action` chooses between reports, such as `state` or `diagnose`, and
 * changes, such as `repair` or `import`, which carry a floor of "change". `repair` is a second
 * level of choice: its value in `input` names the operation, and further members such as `url` or
 * `sha` serve as that operation's arguments. The two constants supply the words for `symptom` and
 * the description of `repair`.
 */
import { z } from 'zod'
import { plannerTool } from './planner-tool.ts'

/**
 * `as const` keeps the literal words, which `z.enum` needs to accept exactly these: "white-screen"
 * passes, "white page" does not. A word added here is offered to the planner at once, because
 * `symptom` is built from this list.
 */
export const SYMPTOMS = [
  'white-screen',
  'build-fail',
  'deploy-fail',
  'localhost-down',
  'regression',
  'migration',
  'other',
] as const

/**
 * The line breaks only help the reader of the source; they become spaces where the text is used,
 * so the semicolons have to keep the entries apart. The schema takes any string for `repair`,
 * which makes this text the place where the planner learns the valid words. The quoted names
 * inside an entry, such as "message" or "remote", must match members of `input`.
 */
const REPAIRS = `what to repair or do:
"checkpoint" commits all changes, with "message"; "push", which also says why a push fails, with "force" only when the user said so; "pull-rebase" pulls, with the user's work on top;
"resolve-conflict" resolves the conflicts by "strategy" and finishes the merge or the pull, also when the user has resolved them; "abort-in-progress" backs out of it instead;
"init" starts a repository, or adds a missing .gitignore; "add-remote" connects it to "url"; "set-upstream" links the branch to its "remote" and "branch";
"fix-detached" moves loose commits onto a branch; "create-rescue-branch" brings the commit "sha" back on a branch called "name";
"untrack-secrets" takes secret files out of git`

/**
 * The members of `input` are shared, so their meaning depends on the action. `pull_requests`
 * without `number` lists by `state` and `author`; with `number` 12 it returns the checks, files
 * and reviews of that one. `name` is the new branch for "create-rescue-branch", which also needs
 * `sha`. `gated` is false, and the description tells the planner that the tool asks the user
 * itself before a change. `diagnose` does not ask the remote, so a failing push is explained by
 * `repair` with "push". A missing `strategy` stays undefined in the schema; "auto" is named as the
 * default only in words.
 */
export const projects = plannerTool({
  description:
    "Explains and repairs the user's projects and their git repositories. It finds a project by its name, needs no window, and knows commits that were pushed elsewhere. Before it changes anything it asks the user itself, and it keeps a safety point, so prefer it to git commands in a session. Those are for what no `repair` does, such as undoing a commit or switching and merging branches.",
  target: "a project's name or its folder; left out, the project that the user works in",
  text: 'only for add_idea: the idea, in the words of the user',
  actions: {
    latest: { description: 'returns the latest commit, after a look at the remote' },
    state: { description: 'returns the branches, the last commits and the uncommitted files' },
    uncommitted: { description: 'finds all projects with uncommitted work; needs no target' },
    changes: {
      description: 'returns the commits since `since` and what is not committed, with the changed lines',
    },
    overview: {
      description:
        'returns what the project is made with, its links, and the beginnings of the files that show how it works',
    },
    diagnose: {
      description:
        'says what is wrong with the repository, such as a conflict. It does not ask the remote: why a push or a pull fails, its `repair` says',
    },
    backups: { description: 'lists the commits from which lost work can be brought back' },
    repair: { description: 'does the `repair`', leastEffect: 'change' },
    debug: {
      description:
        'says why the project is broken: it runs its build, looks at its live site and its last deployment, and returns the first error with the source around it. The target may also be the address of a site. Use it for a failing build, a white page or "it stopped working"',
    },
    developer_tools: {
      description:
        'returns what runs on this Mac now: simulators with their apps and logs, Xcode, fastlane and Gradle builds, and dev servers, and the errors of the newest Xcode build. The target is only the name of the project whose build is meant',
    },
    pull_requests: {
      description:
        "lists the project's pull requests on GitHub by `state` and `author`, or returns the checks, files and reviews of `number`",
    },
    pull_request_review: {
      description: 'returns what reviewers said of the pull request `number`, and its patch',
    },
    fix_import: {
      description: 'makes the build pass when it fails because an imported file is missing',
      leastEffect: 'change',
    },
    undo_fix: { description: 'undoes the last fix_import, or that of `fix`', leastEffect: 'change' },
    conflicts: { description: 'finds the projects that are stuck in a conflict; needs no target' },
    add_idea: {
      description:
        "puts an idea on the user's Roadmap with its first steps, and builds nothing. For an app or site that the user wants to make some day; needs no target",
      leastEffect: 'change',
    },
    import: {
      description:
        'makes a project of the target: a folder, a zip file or the address of a repository on GitHub, which is copied or cloned into ~/Documents or `into`, and tracked with git',
      leastEffect: 'change',
    },
  },
  input: z.object({
    since: z.string().optional().describe('for changes: a date such as 2026-01-31, or a commit'),
    repair: z.string().optional().describe(REPAIRS.replaceAll('\n', ' ')),
    symptom: z
      .enum(SYMPTOMS)
      .optional()
      .describe('for debug: what the user sees. It decides what is looked at'),
    fix: z.string().optional(),
    number: z.number().optional(),
    state: z.enum(['open', 'closed', 'merged', 'all']).optional(),
    author: z.string().optional().describe('a GitHub user name, or "@me" for the user'),
    strategy: z
      .enum(['ours', 'theirs', 'union', 'auto'])
      .optional()
      .describe(
        '"ours" keeps the user\'s version of the lines that both changed, "theirs" the incoming one, "union" both; "auto", the default, decides each conflict',
      ),
    files: z.array(z.string()).optional().describe('for resolve-conflict: only these files'),
    message: z.string().optional(),
    url: z.string().optional(),
    remote: z.string().optional(),
    branch: z.string().optional(),
    sha: z.string().optional(),
    name: z.string().optional(),
    into: z.string().optional(),
    git: z.boolean().optional().describe('for import: false when the user wants no git there'),
    checkpoint: z.boolean().optional().describe('for import: false when the user wants nothing committed'),
    force: z.boolean().optional(),
  }),
  gated: false,
})
