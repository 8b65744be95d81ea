/** The objects that a sketch can draw, each with its family and the other words that name it. */
export const OBJECT_KINDS = {
  database: { family: 'storage', aliases: 'db postgres sql' },
  bucket: { family: 'storage', aliases: 'storage s3 disk' },
  cache: { family: 'storage', aliases: 'redis' },
  index: { family: 'storage', aliases: 'btree tree' },
  server: { family: 'compute', aliases: '' },
  api: { family: 'compute', aliases: 'service microservice' },
  function: { family: 'compute', aliases: 'lambda' },
  gear: { family: 'compute', aliases: 'worker job' },
  cpu: { family: 'compute', aliases: 'processor chip' },
  clock: { family: 'compute', aliases: 'timer time' },
  user: { family: 'people', aliases: 'person human' },
  laptop: { family: 'people', aliases: 'client computer desktop' },
  phone: { family: 'people', aliases: 'mobile' },
  browser: { family: 'people', aliases: 'page' },
  lock: { family: 'security', aliases: '' },
  shield: { family: 'security', aliases: '' },
  key: { family: 'security', aliases: 'password secret' },
  cert: { family: 'security', aliases: 'certificate' },
  token: { family: 'security', aliases: 'jwt ticket' },
  globe: { family: 'network', aliases: 'internet web network' },
  balancer: { family: 'network', aliases: 'loadbalancer lb router' },
  queue: { family: 'network', aliases: 'stream kafka' },
  envelope: { family: 'data', aliases: 'message email mail' },
  file: { family: 'data', aliases: 'document doc' },
  commit: { family: 'data', aliases: 'branch merge node version' },
} as const

export type ObjectKind = keyof typeof OBJECT_KINDS

/**
 * Each kind is also a word for itself. Without the trim, an empty alias list would leave a blank
 * to split on and register the empty word, and then a text without letters, such as "12", would
 * find a kind. If two kinds share a word, the later one wins.
 */
const KIND_BY_WORD = new Map(
  Object.entries(OBJECT_KINDS).flatMap(([kind, { aliases }]) =>
    `${kind} ${aliases}`
      .trim()
      .split(' ')
      .map((word) => [word, kind as ObjectKind] as const),
  ),
)

/**
 * Case, blanks and punctuation don't matter: "Load Balancer" becomes "loadbalancer" and gives
 * balancer. An unknown word gives undefined.
 */
export function objectKindOf(written: string): ObjectKind | undefined {
  const word = written.toLowerCase()
  // Digits are dropped first, so "Server 2" finds server. The second try keeps them for aliases
  // that contain one: "S3" fails as "s" and then finds bucket as "s3".
  return KIND_BY_WORD.get(word.replace(/[^a-z]/g, '')) ?? KIND_BY_WORD.get(word.replace(/[^a-z\d]/g, ''))
}
