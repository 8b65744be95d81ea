/*
 * Plays Microsoft on three hosts: sign-in with its tokens, Graph, and a host for file contents.
 * answerGraph sends a request on by its path to mail or chats, and to files when neither fits. The
 * messages, chat and files are made by each call of playMicrosoft and returned beside the hosts,
 * so drafts and posted messages can be read there. Reading a file takes two requests, as Graph
 * only redirects to the file host.
 */
import { answerSignIn, answerTokenRequest } from './grants.ts'
import { type PlayedVendor, refused } from './vendor.ts'

const FILE_HOST = 'practice.files.1drv.com'
const CHAT_ID = '19:harbour@thread.v2'

const person = (name: string) => ({
  emailAddress: { name, address: `${name.split(' ')[0]!.toLowerCase()}@example.com` },
})

interface Message {
  id: string
  subject: string
  text: string
  from?: object
  to?: object[]
  isRead?: boolean
  isDraft?: boolean
}

/**
 * Gives a message the shape of a Graph reply. What a message leaves out counts as read, not a
 * draft and without recipients; a missing sender stays undefined, so JSON drops the field.
 */
const row = ({ id, subject, text, from, to = [], isRead = true, isDraft = false }: Message) => ({
  id,
  subject,
  from,
  isRead,
  isDraft,
  toRecipients: to,
  ccRecipients: [],
  hasAttachments: false,
  bodyPreview: text.slice(0, 255),
  body: { contentType: 'text', content: text },
  receivedDateTime: '2026-12-27T09:30:00Z',
  webLink: `https://outlook.office365.com/owa/?ItemID=${id}`,
})

/** Microsoft's sign-in, and its interface to a few messages, one chat and one file. */
export function playMicrosoft() {
  const mail: Message[] = [
    {
      id: 'AAMkAD-ferry-1',
      subject: 'Ferry times in January',
      text: 'The first ferry leaves at 6:40 from 4 January.',
      from: person('Mara Lind'),
      isRead: false,
    },
    {
      id: 'AAMkAD-ropes-2',
      subject: 'Invoice for the ropes',
      text: 'Please pay 420 euros by 15 January.',
      from: person('Ben Okoro'),
    },
  ]
  const chat = [{ from: 'Mara Lind', text: '<p>Are you <b>coming</b> to the harbour?</p>' }]
  const files = [{ id: '01FILE', name: 'packing list.txt', text: 'Boots, raincoat, torch' }]
  const notFound = () => refused(404, { code: 'itemNotFound' })

  async function answerMail(request: Request, url: URL): Promise<Response> {
    // For /v1.0/me/messages/AAMkAD-ferry-1/createReply both the id and reply are set; for the
    // plain list both are undefined.
    const [, id, reply] = /^\/v1\.0\/me\/messages(?:\/([^/]+)(\/createReply)?)?$/.exec(url.pathname) ?? []
    // Without an id this looks for '', which no message has, so found stays undefined.
    const found = mail.find((message) => message.id === decodeURIComponent(id ?? ''))
    if (request.method === 'POST') {
      const sent = (await request.json()) as {
        comment?: string
        subject?: string
        body?: { content: string }
        toRecipients?: object[]
      }
      if (reply && !found) return notFound()
      // Serves new drafts and replies alike. A reply to the ferry message becomes AAMkAD-draft-3,
      // with the subject 'RE: Ferry times in January' and Mara Lind as recipient, unless the
      // request names others.
      const draft: Message = {
        id: `AAMkAD-draft-${mail.length + 1}`,
        subject: found ? `RE: ${found.subject}` : (sent.subject ?? ''),
        text: sent.comment ?? sent.body?.content ?? '',
        to: sent.toRecipients ?? (found?.from ? [found.from] : []),
        isDraft: true,
      }
      mail.push(draft)
      return Response.json(row(draft), { status: 201 })
    }
    if (id) return found ? Response.json(row(found)) : notFound()
    // The quotes around the search are dropped and each word must occur somewhere in the message's
    // JSON, in any order. "january ferry" finds the first message only. Without a search the list
    // of words is empty and every message passes.
    const words = url.searchParams.get('$search')?.replaceAll('"', '').toLowerCase().split(/\s+/) ?? []
    const unread = url.searchParams.get('$filter') === 'isRead eq false'
    const listed = mail.filter((message) => {
      const text = JSON.stringify(row(message)).toLowerCase()
      return (
        !message.isDraft &&
        !(unread && message.isRead !== false) &&
        words.every((each) => text.includes(each))
      )
    })
    return Response.json({ value: listed.slice(0, Number(url.searchParams.get('$top'))).map(row) })
  }

  async function answerChats(request: Request, url: URL): Promise<Response> {
    const rows = chat.map(({ from, text }, index) => ({
      id: String(index + 1),
      messageType: 'message',
      createdDateTime: `2026-12-28T08:0${index}:00Z`,
      from: { user: { displayName: from } },
      body: { contentType: 'html', content: text },
    }))
    if (!url.pathname.endsWith('/messages')) {
      // Chats are kept oldest first, so the last row is the newest message.
      const last = { lastMessagePreview: rows.at(-1) }
      return Response.json({ value: [{ id: CHAT_ID, topic: 'Harbour', chatType: 'group', ...last }] })
    }
    // The chat id contains ':' and '@', which may come percent-encoded, so the path is decoded
    // before comparing.
    if (!decodeURIComponent(url.pathname).includes(CHAT_ID)) return notFound()
    // Messages are listed newest first, the reverse of how they are kept.
    if (request.method !== 'POST') return Response.json({ value: rows.toReversed() })
    const { body } = (await request.json()) as { body: { content: string } }
    chat.push({ from: 'Ann Lee', text: body.content })
    // Taken after the push, the length is the new message's position counted from 1, which is also
    // the id it gets in later lists.
    const sent = { id: String(chat.length), createdDateTime: '2026-12-28T08:30:00Z' }
    return Response.json(sent, { status: 201 })
  }

  function answerFiles(_request: Request, url: URL): Response {
    const rows = files.map(({ id, name, text }) => ({
      id,
      name,
      size: text.length,
      webUrl: `https://onedrive.live.com/?id=${id}`,
      file: { mimeType: 'text/plain' },
      parentReference: { path: '/drive/root:/Trips' },
    }))
    const query = /search\(q='(.+)'\)$/.exec(decodeURIComponent(url.pathname))?.[1]
    // Only the query is put into lower case, so a file is found by a name that is itself in lower
    // case, as 'packing list.txt' is.
    if (query) return Response.json({ value: rows.filter(({ name }) => name.includes(query.toLowerCase())) })
    const [, id, content] = /\/items\/([^/]+)(\/content)?$/.exec(url.pathname) ?? []
    const found = rows.find((each) => each.id === id)
    if (!found) return notFound()
    if (!content) return Response.json(found)
    // The content is not sent from here: the caller has to follow the redirect to the file host.
    return new Response(null, { status: 302, headers: { location: `https://${FILE_HOST}/${id}` } })
  }

  function answerGraph(request: Request, url: URL): Response | Promise<Response> {
    const path = url.pathname
    if (path === '/v1.0/me') return Response.json({ mail: 'ann@example.com', displayName: 'Ann Lee' })
    // The inbox is the same list as all messages. Only the path is replaced, so the search, filter
    // and limit are kept.
    if (path === '/v1.0/me/mailFolders/inbox/messages')
      return answerMail(request, new URL(`/v1.0/me/messages${url.search}`, url))
    if (path.startsWith('/v1.0/me/messages')) return answerMail(request, url)
    return path.includes('/chats') ? answerChats(request, url) : answerFiles(request, url)
  }

  return {
    contents: { mail, chat },
    mail,
    chat,
    files,
    hosts: {
      'graph.microsoft.com': answerGraph,
      'login.microsoftonline.com': async (request, { pathname }) =>
        pathname.endsWith('/token')
          ? answerTokenRequest(new URLSearchParams(await request.text()))
          : answerSignIn(request, {
              vendor: 'Microsoft',
              // Without offline_access no refresh token is issued. 'renewed' means that each
              // refresh hands out a new refresh token as well.
              refreshes: (query) =>
                query.get('scope')?.split(' ').includes('offline_access') ? 'renewed' : undefined,
            }),
      // The file host answers 400 when an authorization header comes along, so a caller must drop
      // its token when it follows the redirect.
      [FILE_HOST]: (request, { pathname }) =>
        request.headers.has('authorization')
          ? new Response('', { status: 400 })
          : new Response(files.find(({ id }) => pathname === `/${id}`)?.text),
    } satisfies PlayedVendor['hosts'],
  }
}
