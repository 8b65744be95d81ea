const START = String.raw`(?:^|[\s/\\"'=:@<])`
const END = String.raw`(?=$|[\s/\\"';|&)*?])`
const SECRET_NAMES = [
  String.raw`\.(?:ssh|aws|gnupg|kube|azure|docker|password-store)`,
  String.raw`\.(?:netrc|npmrc|pypirc|pgpass|git-credentials|htpasswd|envrc|my\.cnf|\w+_history)`,
  String.raw`\.env(?!\.(?:example|sample|template|dist)\b)(?:\.[\w.-]{1,40})?`,
  String.raw`\.config[/\\](?:gh|gcloud|op)`,
  String.raw`\.codex[/\\]auth\.json`,
  String.raw`id_(?:rsa|dsa|ecdsa|ed25519)(?:_\w{1,40})?`,
  String.raw`\.?(?:credentials|secrets?)\.(?:json|ya?ml|toml|env|txt)`,
  String.raw`\.credentials|Keychains|etc/g?shadow|proc/[^\s/]{1,20}/environ`,
]
const SECRET = new RegExp(
  String.raw`${START}(?:${SECRET_NAMES.join('|')})${END}|\w\.(?:pem|key|p12|pfx|jks|keychain(?:-db)?)${END}`,
  'i',
)

/** Whether a path, or a text that holds paths, names a key or credentials file. It reads the text only. */
export const remoteSecret = (text: string): boolean => SECRET.test(text)

/** A glob that can match hidden names, and so key files that it does not name. */
export const HIDDEN_GLOB = /(?:^|\/)\.[\w-]*[*?[]/
