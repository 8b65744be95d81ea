const START = String.raw`(?:^|[\s/\\"'=:@<])`
const END = String.raw`(?=$|[\s/\\"';|&)*?])`
const SECRET_NAMES = [
  String.raw`\.(?:ssh|aws|gnupg|kube|azure|docker|password-store)`,
  String.raw`\.(?:netrc|npmrc|pypirc|pgpass|git-credentials|htpasswd|envrc|my\.cnf|\w+_history)`,
  String.raw`\.env(?!\.(?:example|sample|template|dist)\b)(?:\.[\w.-]{1,40})?`,
  String.raw`\.config[/\\](?:gh|glab-cli|gcloud|op|hub|doctl|rclone|configstore|heroku)`,
  String.raw`\.(?:vault-token|boto|s3cfg|dockercfg|databrickscfg|terraformrc|mylogin\.cnf|rhosts|Xauthority|claude\.json|claude[/\\]\.credentials\.json)`,
  String.raw`(?:\.codex|\.vercel|com\.vercel\.cli|\.composer)[/\\]auth\.json`,
  String.raw`\.(?:cargo|gem|terraform\.d)[/\\]credentials[\w.]*|\.m2[/\\]settings\.xml|\.gradle[/\\]gradle\.properties|\.fly[/\\]config\.yml`,
  // What browsers, mail programs and Windows store sign-ins in.
  String.raw`Login Data(?: For Account)?|Web Data|Cookies(?:-journal|\.binarycookies)?|cookies\.sqlite|logins\.json|key[34]\.db|signons\.sqlite|wallet\.dat`,
  String.raw`Microsoft[/\\](?:Credentials|Protect|Vault)|config[/\\](?:SAM|SECURITY)|NTDS\.dit|ConsoleHost_history\.txt|(?:un|auto)attend\.xml`,
  String.raw`id_(?:rsa|dsa|ecdsa|ed25519)(?:_\w{1,40})?`,
  String.raw`\.?(?:credentials|secrets?)\.(?:json|ya?ml|toml|env|txt)`,
  String.raw`\.credentials|Keychains|etc/g?shadow|proc/[^\s/]{1,20}/environ`,
]
const TOKEN_FILE = String.raw`[/\\]\.?[\w-]*(?:token|api[-_]?key)s?(?:\.(?:json|txt|ya?ml|toml))?`
const SECRET = new RegExp(
  String.raw`(?:${START}(?:${SECRET_NAMES.join('|')})|${TOKEN_FILE})${END}|\w\.(?:pem|key|p12|pfx|jks|ppk|kdbx?x?|ovpn|tfstate|keychain(?:-db)?)${END}`,
  'i',
)

/** Whether a path, or a text that holds paths, names a key or credentials file. It reads the text only. */
export const remoteSecret = (text: string): boolean => SECRET.test(text)

/** A glob that can match hidden names, and so key files that it does not name. */
export const HIDDEN_GLOB = /(?:^|\/)\.[\w-]*[*?[]/
