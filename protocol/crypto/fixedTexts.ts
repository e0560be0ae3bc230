/**
 * Stored accounts and messages depend on every text here: none of them can ever change.
 * Digests, salts and new secrets are written in lower-case hexadecimal digits.
 */
export const MASTER_SALT_PREFIX = 'qel_master_kdf_v4:';
export const LEGACY_MASTER_SALT = 'qel_legacy_master_key_salt_v1';
export const GROUP_SALT_PREFIX = 'qel_group_room_key_v1:';
export const PAIR_SALT_PREFIX = 'qel_pairkey_v1:';

export const VERIFIER_PREFIX = 'qel_auth_v2:';
export const LEGACY_VERIFIER_PREFIX = 'qel_auth_v1:';
export const OLDEST_VERIFIER_SUFFIX = '_qel_salt';

export const SAFETY_NUMBER_SEPARATOR = '|';
