/**
 * The sample application's credentials, by the placeholder that stands for each in its model. They
 * are made up: an export of the sample carries them so that reading it finds secrets, as in a real one.
 */
export const ACME_SECRETS: ReadonlyMap<string, string> = new Map([
  [
    "TORVEL_SECRET_1fc6bda2",
    "SAMPLE_TRIAL_LEDGER_SETUP_1357924680135792468013579246801357924680135792468013579246801357924680135792468013579",
  ],
  ["TORVEL_SECRET_534c9dff", "mock_trial_partner_token_harbors_2468"],
  ["TORVEL_SECRET_e2bd8c01", "mock_trial_partner_token_anchor_1357"],
]);
