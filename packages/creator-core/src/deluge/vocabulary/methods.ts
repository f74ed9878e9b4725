/**
 * Deluge's built-in methods, functions and the members of `zoho` and `thisapp`.
 * Sets hold lower case; look a name up in lower case.
 */
import { lower } from "./words.ts";

/** A list of names as a text is shorter to read than one name a line. */
function names(text: string): string[] {
  return text.trim().split(/\s+/);
}

/** Methods that only compute a value from their receiver. */
const PURE_METHOD_NAMES: readonly string[] = [
  // text
  ...names(`
    concat contains containsIgnoreCase notContains endsWith endsWithIgnoreCase startsWith
    startsWithIgnoreCase equalsIgnoreCase find indexOf lastIndexOf getAlpha getAlphaNumeric
    getOccurenceCount getPrefix getPrefixIgnoreCase getSuffix getSuffixIgnoreCase hexToText
    textToHex isAscii left right mid leftpad rightpad len length ltrim rtrim trim matches
    proper removeAllAlpha removeAllAlphaNumeric removeFirstOccurence removeLastOccurence repeat
    replaceAll replaceAllIgnoreCase replaceFirst replaceFirstIgnoreCase subString subText
    toList toMap toLowerCase toUpperCase isEmpty htmlEncode htmlDecode xmlEncode xmlDecode
    encodeUrl urlEncode urlDecode toListString
  `),
  // accepted on typed text and dates, though Creator's function index lacks them
  ...names(`
    lower upper year
  `),
  // numbers
  ...names(`
    abs ceil floor round frac power sqrt exp log log10 sin cos tan asin acos atan atan2 sinh
    cosh tanh asinh acosh atanh average median max min largest smallest nthLargest nthSmallest
    isEven isOdd toHex toWords text nextWeekDay previousWeekDay
  `),
  // dates and times
  ...names(`
    addDay addWeek addMonth addYear addHour addMinutes addSeconds addBusinessDay subDay subWeek
    subMonth subYear subHour subMinutes subSeconds subBusinessDay day month hour minute second
    weekday getDay getDayOfWeek getDayOfYear getHour getMinutes getMonth getSeconds
    getWeekOfYear getYear daysBetween days360 hoursBetween monthsBetween yearsBetween edate
    eomonth workday toStartOfMonth toStartOfWeek totalMonth totalYear unixEpoch
    toDateTimeString
  `),
  // readers of lists, maps and collections; a map has neither `containsKey` nor `values`
  ...names(`
    get size subList keys containKey containValue containsValue getKey getLastKey intersect
    distinct duplicate
  `),
  // conversions and checks
  ...names(`
    isNull isBlank isNumber isText isDate isFile toString toText toNumber toLong toDecimal
    toDate toDateTime toTime toJSONList getJSON toXML toXmlList executeXPath getFileContent
    getFileName getFileSize getFileType
  `),
  // record collections
  ...names(`
    count sum avg maximum minimum getAll
  `),
];

/** Methods that change their receiver or act. */
const MUTATING_METHOD_NAMES = names(`
  put putAll add addAll remove removeAll removeElement removeKey clear insert insertAll delete
  deleteAll deleteKey deleteKeys update sort sortKey reverse set setCharset setFileName
  setFileType setParamName setFilePassword compress extract convertToPDF toFile append
  selectAll deselectAll
`);

/** Neither; `tostring` and `getall` are spellings that Creator also takes. */
const OTHER_METHOD_NAMES = names(`
  base64Encode base64Decode md5 sha1 sha256 sha512 hmacsha1 hmacsha256 hmacsha512 aesEncode
  aesDecode aesEncode128 aesDecode128 base32Encode base32Decode hexToBase64 base64DecodeToFile
  tostring getall setVisible replace
`);

export const PURE_METHODS = lower(PURE_METHOD_NAMES);

const ALL_METHOD_NAMES = [...PURE_METHOD_NAMES, ...MUTATING_METHOD_NAMES, ...OTHER_METHOD_NAMES];

export const BUILTIN_METHODS = lower(ALL_METHOD_NAMES);

const METHOD_SPELLINGS = new Map<string, string>();
for (const name of ALL_METHOD_NAMES) {
  const key = name.toLowerCase();
  if (!METHOD_SPELLINGS.has(key)) METHOD_SPELLINGS.set(key, name);
}

/** The spelling Creator's documentation uses, or null for a method that is not built in. */
export function builtinMethodSpelling(name: string): string | null {
  return METHOD_SPELLINGS.get(name.toLowerCase()) ?? null;
}

/** The methods of a `Collection()`. */
export const COLLECTION_METHODS = lower(
  names(`
    insert insertAll get getKey getLastKey keys values containsKey containsValue delete
    deleteAll deleteKey deleteKeys distinct duplicate intersect isEmpty size sort sortKey
    update clear notContains
  `),
);

const PURE_FUNCTION_NAMES = names(`
  ifnull isnull isBlank isEmpty isNumber isText isDate Map List Collection leftpad rightpad len
  abs ceil floor min max power sqrt exp log now today
`);

export const BUILTIN_FUNCTIONS = lower([
  ...PURE_FUNCTION_NAMES,
  ...names(`
    getUrl postUrl encodeUrl openUrl hexToText textToHex toNumber toString toDate toDateTime
    randomNumber average getJSON toList toMap base64Encode base64Decode replaceAll Range trim
    getFieldNames getFieldValue remove round
  `),
]);

/** Functions that only compute a value. */
export const PURE_FUNCTIONS = lower([
  ...PURE_FUNCTION_NAMES,
  ...names(`
    hexToText textToHex toNumber toString toDate toDateTime randomNumber average encodeUrl
  `),
]);

/** Members of `zoho` that Creator answers itself; any other names an integration service. */
export const ZOHO_LOCAL_MEMBERS = lower(
  names(`
    currentdate currenttime loginuser loginuserid adminuser adminuserid appname appuri
    ipaddress device encryption appLinkName portaluser portaluserid portal currentdatetime
    timezone
  `),
);

export function isIntegrationService(member: string): boolean {
  return !ZOHO_LOCAL_MEMBERS.has(member.toLowerCase());
}

/** First names after `thisapp` that are Creator's own, not functions of the application. */
export const THISAPP_BUILTINS = lower(
  names("permissions portal variables environment settings app notifications"),
);

/** Names that are never a form's fields. */
export const ROOT_BUILTINS = lower(names("thisapp zoho input info"));

/** Built-in calls on `thisapp` that only read. */
export const BUILTIN_READS = lower(
  names(`
    isuserinrole isuserinprofile loginuserrole loginuserprofile roleforuser profileforuser
  `),
);

/** Tasks with a list of their own among a script's references; every other task sends something. */
export const TASKS_WITH_OWN_FIELDS = lower(names("sendmail invokeurl invokeapi"));
