import { wordSet } from '../../../../shared/util/words.ts'

/** Roles of accessibility elements that people operate, in lower case. */
export const CONTROL_ROLES = wordSet(
  `button menuitem menubutton popupbutton menu menubaritem checkbox radiobutton tab tabgroup link toolbar switch
  slider disclosuretriangle combobox segmentedcontrol incrementor textfield searchfield textarea colorwell`,
)

/** Words that controls of every application bear. */
export const GENERIC_CONTROL_WORDS = wordSet(
  `about accept account add advanced all apply archive attach back bold bookmark browse calendar call cancel
  categories category clear close collapse comment comments complete compose confirm connect continue copy create
  customize cut dashboard default delete details disable disconnect discard display done download duplicate edit
  email enable exit expand explore export favorites feedback file files filter find finish font format forward
  general get help hide history home image import inbox insert install invite italic join keyboard label language
  later layout leave link list load location lock login logout mail manage mark maximize members menu message
  messages minimize more move mute new next no notes notifications ok open options organize paste pause pin play
  preferences preview previous print privacy profile properties publish quit record recent redo refresh reload
  remove rename reopen replace reply report reset resize restart restore resume retry revert review save schedule
  search security select send settings share show sign skip sort sound star start status stop style submit
  subscribe subtitle support sync tab table tags team template text theme title toggle toolbar tools translate
  trash underline undo unlock unmute unpin update upgrade upload use view video volume window yes zoom`,
)

/** Words of an address's path that say nothing about the user. */
export const GENERIC_ROUTE_SEGMENTS = wordSet(
  `about account accounts activity admin all analytics api apps archive billing board boards browse calendar
  compose create customers dashboard deployments docs documents domains downloads drafts edit editor events
  explore favorites feed files folders forms general groups help history home images import inbox insights
  integrations invoices issues items library list login logs mail members messages more new notes notifications
  orders overview pages payments people plans preferences privacy products profile projects pulls recent reports
  repositories requests search security sent settings shared signup starred status store subscriptions support
  tables tasks teams templates today trash upcoming usage users view webhooks workflows workspace workspaces`,
)

/** Words that say nothing about what a goal is, even together. */
export const GOAL_FILLER = wordSet(
  `a an the and or but to of in on at for from with without into onto by up down over under about as is are be it
  this that these those my me i you your our we us his her their its them all any some each every one two three
  first last next previous new old current other another same more less most few many much please can could would
  will should do does did done just now then again also only what which who where when why how there here not no
  yes so if let lets let's`,
)
