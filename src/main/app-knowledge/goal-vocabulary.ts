/** The words that a goal phrase may keep when it is stripped of personal content. Look words up in lower case. */
export const GOAL_VOCAB: ReadonlySet<string> = new Set(
  `a an the and or but to of in on at for from with without into onto by up down over under about as is are
  be it this that these those my me i you your our we us his her their its them all any some each every one
  two three first last next previous new old current latest recent other another same more less most few
  many much please can could would will should do does did done make made let lets let's just now then again
  also only what which who where when why how there here not no yes so if open close show find search go get
  put set turn take give send reply forward start stop run check click press type write paste copy move add
  remove delete create rename save submit share switch change edit update use look see read tell ask prompt
  help play pause skip mute unmute select highlight scroll zoom enable disable toggle pin unpin archive
  download upload install launch quit log sign review merge deploy push pull commit fix test build compare
  explain summarize draft compose schedule book order buy pay call message text email app apps window tab
  tabs page site link button menu settings preferences option options panel sidebar toolbar file files
  folder folders document doc docs note notes list item items row column cell sheet chat chats thread
  threads conversation messages inbox mail calendar event meeting reminder task tasks project projects repo
  branch pr prs request issue issues runs logs error errors terminal command browser account profile
  password notification notifications connector connectors integration integrations extension extensions
  plugin plugins setting dark light mode theme volume brightness wifi bluetooth display screen screenshot
  desktop dock finder music song playlist video photo photos image picture contact contacts channel channels
  dm workspace workspaces session sessions code editor agent model dashboard analytics usage billing
  deployment deployments domain domains database table query function functions env environment key keys api
  token today tomorrow yesterday week month year morning afternoon evening tonight minute minutes hour hours
  time date day`.split(/\s+/),
)
