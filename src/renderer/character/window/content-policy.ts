/**
 * Limits the page's connections to its own files and these addresses. The addresses come from the configuration,
 * so the policy in index.html cannot name them. A second policy can only narrow the first.
 */
export function limitConnections(document: Document, addresses: string[]): void {
  const origins = addresses.flatMap((address) => URL.parse(address)?.origin ?? [])
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  policy.content = ["connect-src 'self'", ...origins].join(' ')
  document.head.append(policy)
}
