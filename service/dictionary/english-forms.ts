/**
 * Undoes English inflection, so that a lookup can also try the words a form may come from. The
 * irregular forms in this map go first, then the patterns in `endings` strip what is regular.
 * Candidates are not checked here and may be no words at all; callers try them against their own
 * tables.
 */
const irregular = new Map(
  `am be,is be,are be,was be,were be,been be,has have,had have,did do,done do,does do,went go,gone go
said say,made make,got get,gotten get,took take,taken take,came come,saw see,seen see,knew know,known know
thought think,gave give,given give,found find,told tell,felt feel,left leave,kept keep,began begin,begun begin
brought bring,wrote write,written write,sat sit,stood stand,lost lose,paid pay,met meet,ran run,bought buy
spoke speak,spoken speak,read read,ate eat,eaten eat,drank drink,slept sleep,taught teach,caught catch,sent send
built build,spent spend,fell fall,fallen fall,grew grow,grown grow,broke break,broken break,chose choose,chosen choose
drove drive,driven drive,flew fly,flown fly,forgot forget,forgotten forget,heard hear,held hold,led lead,meant mean
sang sing,sold sell,swam swim,threw throw,thrown throw,understood understand,woke wake,won win,wore wear,worn wear
men man,women woman,children child,people person,feet foot,teeth tooth,mice mouse,lives life,wives wife,knives knife
better good,best good,worse bad,worst bad`
    .split(/[,\n]/)
    .map(pair => pair.split(' ') as [string, string]),
)

/**
 * All matching rules contribute, not just the first, so their order ranks the guesses: "stopped"
 * yields "stop" and "stopp" from the doubled letter, then "stopp" and "stoppe" from the plain
 * ending.
 */
const endings: [RegExp, string[]][] = [
  [/ies$/, ['y']],
  [/(ss|x|ch|sh|o)es$/, ['$1']],
  [/s$/, ['']],
  [/ied$/, ['y']],
  [/(.)\1(ed|ing|er|est)$/, ['$1', '$1$1']],
  [/(ed|ing|er|est)$/, ['', 'e']],
  [/ier$|iest$|ily$/, ['y']],
  [/ly$/, ['']],
]

/** The word itself and the forms it may be derived from, likeliest first: "stopped" → "stop". */
export function baseForms(word: string): string[] {
  const forms = [word]
  const base = irregular.get(word)
  if (base) forms.push(base)
  // Keeps short words whole, or "his" would also be tried as "hi".
  if (word.length < 4) return forms
  for (const [ending, replacements] of endings) {
    if (!ending.test(word)) continue
    forms.push(...replacements.map(replacement => word.replace(ending, replacement)))
  }
  // Drops one-letter leftovers, such as the "k" of "king", but keeps a one-letter word itself.
  return forms.filter(form => form.length > 1 || form === word)
}
