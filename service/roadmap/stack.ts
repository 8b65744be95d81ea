/*
 * Works out what a project is built with from its packages and files: framework, surface, host,
 * known tools, whether it has a server, and its nature. `stackOf` runs the subject through tables
 * of names and patterns; for the framework and the host the first matching row decides, while the
 * tools are collected from each row that matches. The nature comes last, because it is derived
 * from the framework, the surface and the server check.
 */
import type { ProjectRoadmap } from '../../src/shared/roadmap/roadmap.ts'
import type { Subject } from './subject.ts'

/** What the project's users meet. */
export type Surface = 'web' | 'phone' | 'desktop' | 'server' | 'tool' | 'unknown'

/** The main framework. The patterns match a package or a file; the first row that does decides. */
const FRAMEWORKS: [name: string, sign: RegExp, surface: Surface][] = [
  ['React Native with Expo', /^expo$/, 'phone'],
  ['React Native', /^react-native$/, 'phone'],
  ['Flutter', /^(?:.*\/)?pubspec\.yaml$/, 'phone'],
  ['Electron', /^electron$/, 'desktop'],
  ['Tauri', /^@tauri-apps\/|^tauri$/, 'desktop'],
  ['Next.js', /^next$/, 'web'],
  ['Nuxt', /^nuxt$/, 'web'],
  ['SvelteKit', /^@sveltejs\/kit$/, 'web'],
  ['Remix', /^@remix-run\/react$/, 'web'],
  ['Astro', /^astro$/, 'web'],
  ['Gatsby', /^gatsby$/, 'web'],
  ['Eleventy', /^@11ty\/eleventy$/, 'web'],
  ['Angular', /^@angular\/core$/, 'web'],
  ['React', /^react-dom$/, 'web'],
  ['Vue', /^vue$/, 'web'],
  ['Svelte', /^svelte$/, 'web'],
  ['Ruby on Rails', /^rails$/, 'web'],
  ['Laravel', /^(?:.*\/)?artisan$/, 'web'],
  ['Django', /^django$/, 'web'],
  ['Streamlit', /^streamlit$/, 'web'],
  ['NestJS', /^@nestjs\/core$/, 'server'],
  ['Express', /^express$/, 'server'],
  ['Fastify', /^fastify$/, 'server'],
  ['Hono', /^hono$/, 'server'],
  ['Koa', /^koa$/, 'server'],
  ['FastAPI', /^fastapi$/, 'server'],
  ['Flask', /^flask$/, 'server'],
  ['Gin', /^github\.com\/gin-gonic\/gin$/, 'server'],
  ['Axum', /^axum$/, 'server'],
  ['SwiftUI', /(?:^|\/)[^/]+\.xcodeproj\/.*|(?:^|\/)ContentView\.swift$/, 'phone'],
  ['Android', /(?:^|\/)AndroidManifest\.xml$/, 'phone'],
  ['Vite', /^vite$/, 'web'],
  ['HTML', /^(?:(?:public|src)\/)?index\.html$/, 'web'],
  ['Swift', /^Package\.swift$/, 'tool'],
  ['Rust', /^Cargo\.toml$/, 'tool'],
  ['Go', /^go\.mod$/, 'tool'],
  ['Python', /^pyproject\.toml$|^requirements.*\.txt$|^[^/]+\.py$/, 'tool'],
  ['Node.js', /^package\.json$/, 'tool'],
]

/**
 * Looked up among the files only, and before the addresses in `HOST_OF_SITE`.
 */
const HOSTS: [name: string, sign: RegExp][] = [
  ['Vercel', /(?:^|\/)vercel\.json$/],
  ['Netlify', /(?:^|\/)netlify\.toml$/],
  ['Cloudflare', /(?:^|\/)wrangler\.(?:toml|jsonc?)$/],
  ['Render', /(?:^|\/)render\.yaml$/],
  ['Fly.io', /(?:^|\/)fly\.toml$/],
  ['Railway', /(?:^|\/)railway\.(?:json|toml)$/],
  ['Firebase', /(?:^|\/)firebase\.json$/],
  ['Heroku', /(?:^|\/)Procfile$/],
  ['GitHub Pages', /^CNAME$|^\.github\/workflows\/[^/]*pages[^/]*\.ya?ml$/i],
]

/**
 * Compared with the end of a host name, so `shop.vercel.app` gives Vercel. A site on its own
 * domain matches no row.
 */
const HOST_OF_SITE: [name: string, end: RegExp][] = [
  ['Vercel', /\.vercel\.app$/],
  ['Netlify', /\.netlify\.app$/],
  ['Cloudflare', /\.(?:pages|workers)\.dev$/],
  ['Render', /\.onrender\.com$/],
  ['Fly.io', /\.fly\.dev$/],
  ['Firebase', /\.web\.app$/],
  ['GitHub Pages', /\.github\.io$/],
]

/** The tools that people know a project by. */
const TOOLS: [name: string, sign: RegExp][] = [
  ['Supabase', /^@?supabase/],
  ['Firebase', /^firebase(?:-admin)?$|^@react-native-firebase\/|(?:^|\/)GoogleService-Info\.plist$/],
  ['Convex', /^convex$/],
  ['Neon', /^@neondatabase\//],
  ['Prisma', /^@?prisma(?:$|\/client$)/],
  ['Drizzle', /^drizzle-orm$/],
  ['Postgres', /^(?:pg|postgres|psycopg\d?(?:-binary)?|asyncpg)$/],
  ['MySQL', /^(?:mysql2?|pymysql|mysqlclient)$/],
  ['MongoDB', /^(?:mongodb|mongoose|pymongo|motor)$/],
  ['SQLite', /^(?:better-sqlite3|sqlite3?|aiosqlite|expo-sqlite|rusqlite)$|(?:^|\/)db\.sqlite3$/],
  ['SQLAlchemy', /^(?:sqlalchemy|sqlmodel|flask-sqlalchemy)$/],
  ['Core Data', /\.xcdatamodeld\//],
  ['Redis', /^(?:redis|ioredis|@upstash\/redis)$/],
  ['Clerk', /^@clerk\//],
  ['Auth.js', /^next-auth$|^@auth\//],
  ['Stripe', /^@?stripe(?:$|\/)/],
  ['OpenAI', /^openai$/],
  ['Anthropic', /^@?anthropic(?:$|-ai\/sdk$)/],
  ['Resend', /^resend$/],
  ['Sentry', /^@sentry\/|^sentry-sdk$/],
  ['Express', /^express$/],
  ['Fastify', /^fastify$/],
  ['FastAPI', /^fastapi$/],
  ['Tailwind CSS', /^tailwindcss$/],
  ['Vite', /^vite$/],
  ['Playwright', /^@?playwright(?:$|\/test$)/],
  ['Vitest', /^vitest$/],
  ['Jest', /^jest$/],
  ['pytest', /^pytest$/],
]
/**
 * Caps the matches from `TOOLS` before the analytics are added, so the final list can be longer.
 * Rows at the end of the table are the first to be cut.
 */
const TOOLS_MAX = 12

/**
 * `assessed` is the part that has the roadmap's own type; the other fields steer which steps are
 * written.
 */
export interface Stack {
  assessed: ProjectRoadmap['stack']
  nature: string
  surface: Surface
  /** There is code that answers requests. */
  hasServer: boolean
}

/**
 * Matches a server package by its full name, Laravel's `artisan`, or source code in a server
 * folder. `server` and `backend` count at any depth, but `api` only at the root or directly below
 * `app`, `pages`, `apps` or `packages`: `app/api/orders/route.ts` is a server, `src/api/client.ts`
 * is not, since code there may just as well call one from the browser.
 */
const SERVER =
  /^(?:express|fastify|hono|koa|fastapi|flask|django|rails|@nestjs\/core|axum|actix-web|github\.com\/gin-gonic\/gin)$|(?:^|\/)artisan$|(?:(?:^|(?:^|\/)(?:app|pages|apps|packages)\/)api|(?:^|(?:^|\/)(?:supabase|netlify)\/)functions|(?:^|\/)(?:server|backend))\/.+\.(?:[jt]sx?|py|go|rb|php|rs)$/
/**
 * These have to equal names in `FRAMEWORKS`; a name changed only there would turn such sites into
 * consumer products.
 */
const SITE_MAKERS = ['Astro', 'Gatsby', 'Eleventy', 'HTML', 'Vite']
/** A package of these shows that a site is more than pages to read. */
const HAS_ACCOUNTS = /supabase|firebase|clerk|next-auth|convex/

export function stackOf(subject: Subject): Stack {
  const { survey, has } = subject
  // The middle element, the pattern, is skipped. The fallback row has the same shape, so a project
  // without a match gets "unknown" twice.
  const [framework, , found] = FRAMEWORKS.find(([, sign]) => has(sign)) ?? [
    'unknown',
    null,
    'unknown' as const,
  ]
  const hasServer = has(SERVER)
  // A library that lists `react-dom`, for example, matches a web row although nobody visits it, so
  // it becomes a tool. One that also has `next`, `nuxt`, `vite` or `astro` stays on the web. The
  // framework's name is kept either way.
  const surface = survey.isLibrary && found === 'web' && !has(/^(?:next|nuxt|vite|astro)$/) ? 'tool' : found
  // `URL.parse` gives null for an address it can't read, where the constructor would throw. The
  // empty host then matches no row.
  const site = survey.sites.map((address) => URL.parse(address)?.hostname ?? '')
  // A configuration file in the project wins over the address of a site.
  const hosting =
    HOSTS.find(([, sign]) => subject.files(sign).length > 0)?.[0] ??
    HOST_OF_SITE.find(([, end]) => site.some((host) => end.test(host)))?.[0]
  // The framework is left out here, so an Express server does not list Express again among its
  // tools.
  const tools = TOOLS.filter(([name, sign]) => name !== framework && has(sign)).map(([name]) => name)
  return {
    assessed: {
      framework,
      hosting: hosting ?? 'unknown',
      notable_deps: [...new Set([...tools.slice(0, TOOLS_MAX), ...survey.analytics])],
    },
    surface,
    hasServer,
    nature: natureOf(),
  }

  // Being a function declaration, it can be called in the return above, but it reads `surface` and
  // `hasServer`, which must be set by then. The surface goes first: a phone app with its own
  // server is still a mobile app. Desktop and unknown projects fall through to consumer product.
  function natureOf(): string {
    if (surface === 'tool') return 'library_cli'
    if (surface === 'server') return 'api_backend'
    if (surface === 'phone') return 'mobile_app'
    // A site maker alone is not enough: Vite with plain pages is a marketing site, but Vite with
    // Supabase or a server folder is a consumer product.
    const isSite = SITE_MAKERS.includes(framework) && !hasServer && !has(HAS_ACCOUNTS)
    return isSite ? 'marketing_site' : 'consumer_product'
  }
}
