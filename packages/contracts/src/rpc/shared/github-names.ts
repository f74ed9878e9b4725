import * as v from "valibot";

const OWNER = "[A-Za-z0-9][A-Za-z0-9-]{0,38}";
// "." and ".." would lead out of an address that is built with the name.
const REPOSITORY = "(?!\\.{1,2}(?:\\.git)?(?:/|$))[A-Za-z0-9._-]{1,100}";

export const ghName = v.pipe(v.string(), v.regex(new RegExp(`^${OWNER}$`)));
export const repoName = v.pipe(v.string(), v.regex(new RegExp(`^${REPOSITORY}$`)));

/** `owner/name`, or the address that a browser shows for it. */
export const githubRepoRef = v.pipe(
  v.string(),
  v.maxLength(300),
  v.regex(
    new RegExp(`^(https://github\\.com/)?${OWNER}/${REPOSITORY}(\\.git)?/?$`),
    "Enter owner/name or the repository's full GitHub web address",
  ),
);
