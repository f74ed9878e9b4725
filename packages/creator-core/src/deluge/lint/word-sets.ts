/** The words and patterns by which the rules judge. Method names are in lower case. */

function words(text: string): ReadonlySet<string> {
  return new Set(text.trim().split(/\s+/));
}

/** Operators that compare. */
export const COMPARISONS: ReadonlySet<string> = new Set(
  "==,!=,<,>,<=,>=,=,in,not in,contains,not contains,like,starts with,ends with".split(","),
);

/** Endings that keep a criteria's variables apart from its fields. */
export const SUFFIX = /_(?:param|input|value|filter|search)$/;

/** The words of a date or time literal. */
export const DATE_WORDS = words(`
  jan feb mar apr may jun jul aug sep sept oct nov dec
  january february march april june july august september october november december
  am pm t z utc gmt
  mon tue wed thu fri sat sun monday tuesday wednesday thursday friday saturday sunday
`);

/** Names that Creator refuses for a variable. */
export const RESERVED_NAMES = words("input void");

/** Methods whose result is short, or a part the author chose. */
export const TRUNCATORS = words(`
  substring subtext left right mid length len size count get getjson keys containkey isempty isnull
`);

/** `https://user:password@host`; an unknown part of a text is a NUL character and never matches. */
export const URL_CREDS = /:\/\/[^/@\s\0"]+:[^/@\s\0"]+@/;

export const URL_SECRET_PARAM =
  /[?&](?:api_key|apikey|token|secret|password|passwd|sig|signature|access_token|auth_token|client_secret)=[^&#\s\0]+/i;

export const AUTH_HEADER = /^(?:authorization|x-api-key|api-key|apikey|x-auth-token|token)$/i;

/** Characters that word processors put in place of Deluge's own. */
export const SMART: Readonly<Record<string, string>> = {
  "\u201c": '"',
  "\u201d": '"',
  "\u2018": '"',
  "\u2019": '"',
  "\uff1b": ";",
};

/** Misspelt date-time methods with their spelling. */
export const DATE_FIXES: Readonly<Record<string, string>> = {
  addminute: "addMinutes",
  subminute: "subMinutes",
  addsecond: "addSeconds",
  subsecond: "subSeconds",
  adddays: "addDay",
  subdays: "subDay",
  addhours: "addHour",
  subhours: "subHour",
  addweeks: "addWeek",
  subweeks: "subWeek",
  addmonths: "addMonth",
  submonths: "subMonth",
  addyears: "addYear",
  subyears: "subYear",
};

/** Date-time methods that don't exist and have no near relative. */
export const MISSING_DATE_METHODS = words(`
  tostartofday startofday truncate sethour withtime midnight minutesbetween secondsbetween
`);

/** Methods of other languages, with Deluge's own where there is one. */
export const NON_DELUGE_METHODS: Readonly<Record<string, string | null>> = {
  foreach: null,
  map: null,
  filter: null,
  reduce: null,
  push: "add",
  append: "add",
};

/** Method names that have a rule of their own, so that no second rule reports them. */
export const OWN_RULE_METHODS: ReadonlySet<string> = new Set([
  "split",
  ...MISSING_DATE_METHODS,
  ...Object.keys(DATE_FIXES),
  "limit",
  "maxrecords",
  ...Object.keys(NON_DELUGE_METHODS),
  "urldecode",
  "containskey",
]);

/** Roots whose members aren't values of the script. */
export const FOREIGN_ROOTS = words("thisapp zoho input row");

/** Calls that read a date from a text by a pattern. */
export const PARSERS = words("todatetime totime todate");

/** Methods that give whole numbers. */
export const WHOLE_NUMBER_METHODS = words(`
  size count length len indexof lastindexof find tolong
  getday getmonth getyear gethour getminutes getseconds getdayofweek getdayofyear getweekofyear
  day month year hour minute second weekday
  daysbetween hoursbetween monthsbetween yearsbetween unixepoch
`);

/** A pictograph with its optional presentation mark. */
export const PICTO = /[\u{1F000}-\u{1FAFF}]\u{FE0F}?/gu;

/** What to write in place of a pictograph; `*` for any other. */
export const EMOJI_TAGS: Readonly<Record<string, string>> = {
  "🚀": "[START]",
  "🔴": "[ERR]",
  "🟢": "[OK]",
  "🟡": "[WARN]",
  "📊": "[STATS]",
  "💡": "[TIP]",
  "🔍": "[CHECK]",
  "📝": "[NOTE]",
  "🔧": "[FIX]",
  "🎯": "[TARGET]",
  "🔵": "[INFO]",
};

/** Characters that take two code units. */
export const ASTRAL = /[\u{10000}-\u{10FFFF}]/gu;

/** Text methods that mean nothing on a record's id. */
export const TEXT_METHODS = words(`
  contains startswith endswith containsignorecase startswithignorecase endswithignorecase
  equalsignorecase tolowercase touppercase
`);

/** Field types that Deluge can't write. */
export const READONLY_TYPES = words("autonumber formula signature plaintext notes addnotes");

/** Of those, the types that a form's own script may still set. */
export const NOTES_TYPES = words("plaintext notes addnotes");

export const UNSORTABLE = words("list checkboxes grid name address multiselect");

export const TEXT_FIELD_TYPES = words("text textarea email phonenumber url richtext");
