/** The folders of `src/main`, highest first. A folder may import only those after it. */
const ORDER = [
  // Composition
  'app',
  // Features
  ...['setup', 'roadmap', 'phone', 'voice', 'agent', 'daily', 'crews', 'tasks', 'coding', 'skills'],
  ...['projects', 'connectors', 'mailbox', 'app-knowledge', 'world', 'memory', 'updates', 'reporting'],
  // Reach
  ...['safety', 'browsers', 'leases', 'permissions', 'desktop', 'surfaces'],
  // Account
  ...['backend', 'account'],
  // Ground
  ...['documents', 'lifecycle', 'telemetry', 'ipc', 'logging', 'network', 'storage', 'config'],
]

/** The folders of `src/main/agent`, in the same way. */
const AGENT_ORDER = ['host', 'fast-lane', 'computer-use', 'tools', 'situation', 'targets', 'loop', 'names']

/** The folders of the character page, highest first. */
const CHARACTER_ORDER = [
  'window',
  // What the page says and hears
  ...[
    'coding',
    'advisor',
    'computer-turns',
    'delivery',
    'live-line',
    'personal',
    'workspaces',
    'listening',
    'intake',
    'background',
  ],
  // The controller, and what it hands a task to
  ...['speaking', 'controller', 'coach', 'confirm', 'spoken-turns', 'outcomes', 'offers', 'explain'],
  // The task, and pure functions on asks
  ...['task', 'ask-kinds', 'diagnostics', 'learning', 'local-asks', 'figure'],
]

/**
 * Matches the ends of paths such as `order.test.ts`, `page.testing.tsx` or `load.bench.ts`. The
 * dot before the word is part of the match, so a file called just `test.ts` counts as product
 * code. The backslashes are doubled because dependency-cruiser takes the pattern as a string and
 * builds the regular expression itself.
 */
const TESTS = '\\.(test|testing|bench)\\.tsx?$'
/**
 * Builds the importing side of a rule from a path pattern and leaves tests out, so a test may
 * reach across a border that product code has to keep. The pattern is passed on unchanged: a group
 * captured in it can be used as `$1` on the imported side, as `pages-are-separate` does.
 */
const product = (path) => ({ path, pathNot: TESTS })
/**
 * A dependency breaks a rule when its importer fits `from` and its target fits `to`. With the
 * severity `error` the command ends with a failing exit code, where a warning would let it pass.
 * The comment should tell the reader of the report what to do instead.
 */
const rule = (name, comment, from, to) => ({ name, comment, severity: 'error', from, to })

/** Holds the order of the folders in `parent`: each may import only those after it, and none may lack a place. */
function inOrder(parent, order) {
  // `inside(['app', 'setup'])` for `src/main` gives `^src/main/(app|setup)/`. The closing slash
  // keeps `task` from matching `tasks`. Below, `slice(1)` drops the top folder, which has nothing
  // above it, so the index `higher` is one less than the folder's place in the order: `roadmap`,
  // at place 2, gets index 1, and `slice(0, 2)` forbids it `app` and `setup`. The last rule has an
  // empty target, which fits any import, so a folder without a place is reported as soon as it
  // imports something. Files directly in `parent` fall under neither rule.
  const inside = (folders) => `^${parent}/(${folders.join('|')})/`
  return [
    ...order
      .slice(1)
      .map((folder, higher) =>
        rule(
          `order-in-${parent}`,
          `Imports go down the folders of ${parent} (docs/architecture.md): declare a function type and have it handed in, or move the code down.`,
          product(inside([folder])),
          { path: inside(order.slice(0, higher + 1)) },
        ),
      ),
    rule(
      `place-in-${parent}`,
      `Give this folder of ${parent} its place in the order in .dependency-cruiser.cjs.`,
      { path: `^${parent}/[^/]+/`, pathNot: inside(order) },
      {},
    ),
  ]
}

// `tsPreCompilationDeps` makes type imports count too, so the folder orders hold for them as well.
// That is why two rules need `type-only` exceptions: a cycle is reported only if none of its links
// is type-only, and pages may take types from the preload script. In `pages-are-separate`, `$1` is
// the importer's own page: a file in `src/renderer/character` may import from `character`,
// `shared` and `ui`, but not from a sibling. `doNotFollow` still records an import of `practice`
// or `tests` without reading on from there, so `no-test-code-in-product` can see it.
module.exports = {
  forbidden: [
    ...inOrder('src/main', ORDER),
    ...inOrder('src/renderer/character', CHARACTER_ORDER),
    ...inOrder('src/main/agent', AGENT_ORDER),
    rule(
      'no-cycles',
      'Move what both files need into a third, or hand one of them in as a function.',
      { pathNot: TESTS },
      { circular: true, viaOnly: { dependencyTypesNot: ['type-only'] } },
    ),
    rule(
      'pages-are-separate',
      'A page may not import another page: move the code to src/renderer/shared or src/shared.',
      product('^src/renderer/([^/]+)/'),
      { path: '^src/renderer/[^/]+/', pathNot: '^src/renderer/($1|shared|ui)/' },
    ),
    rule(
      'controls-know-no-page',
      'src/renderer/ui holds the controls of every page and imports no page code: take what differs as a property.',
      product('^src/renderer/ui/'),
      { path: '^src/renderer/', pathNot: '^src/renderer/ui/' },
    ),
    rule(
      'pages-use-the-bridge',
      'A page may not import the main process or the platform: add an op and call it through the bridge.',
      product('^src/renderer/'),
      { path: '^src/(main|platform)/' },
    ),
    rule(
      'pages-import-bridge-types-only',
      'The preload script is not part of a page: use the objects on `window`.',
      product('^src/renderer/'),
      { path: '^src/preload/', dependencyTypesNot: ['type-only'] },
    ),
    rule(
      'no-node-in-pages',
      "Node's modules don't exist in a page: do this in the main process and call it through the bridge.",
      product('^src/(renderer|preload|shared)/'),
      { dependencyTypes: ['core'] },
    ),
    rule(
      'main-has-no-pages',
      'The main process and the platform may not import page code: move it to src/shared.',
      product('^src/(main|platform)/'),
      { path: '^src/(renderer|preload)/' },
    ),
    rule(
      'platform-is-below-main',
      'The platform and the bridge may not import the main process: move the code to src/shared.',
      product('^src/(platform|preload)/'),
      { path: '^src/main/' },
    ),
    rule(
      'shared-is-pure',
      'src/shared is loaded by every process and imports only itself.',
      product('^src/shared/'),
      { path: '^src/', pathNot: '^src/shared/' },
    ),
    rule(
      'document-worker-is-separate',
      'In an installer, the worker that reads documents can load only its own file and packages: hand it the value, or do the work in the main process.',
      product('^src/main/documents/worker/'),
      { path: '^(src|service)/', pathNot: '^src/main/documents/worker/' },
    ),
    rule(
      'helper-is-separate',
      'The native helper is a program of its own: it may import only itself and src/shared.',
      product('^src/helper/'),
      { path: '^src/', pathNot: '^src/(helper|shared)/' },
    ),
    rule(
      'application-starts-the-helper',
      'The native helper runs in its own process: send it a command through src/main/desktop/helper.',
      { path: '^src/', pathNot: [TESTS, '^src/helper/'] },
      { path: '^src/helper/' },
    ),
    rule('service-is-separate', 'The service may import only itself and src/shared.', product('^service/'), {
      path: '^src/',
      pathNot: '^src/shared/',
    }),
    rule(
      'application-has-no-service',
      'Call the service over HTTP; share its types in src/shared.',
      product('^src/'),
      {
        path: '^service/',
      },
    ),
    rule(
      'no-test-code-in-product',
      'Product code may not import the practice world, scripts or test support: take it as a dependency.',
      { path: '^(src|service)/', pathNot: [TESTS, '^src/platform/contract/'] },
      { path: ['^(practice|tests|scripts)/', TESTS] },
    ),
  ],
  options: {
    doNotFollow: { path: ['node_modules', '^(practice|tests|scripts)/'] },
    tsPreCompilationDeps: true,
    skipAnalysisNotInRules: true,
  },
}
