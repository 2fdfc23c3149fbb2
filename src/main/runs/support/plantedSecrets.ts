/** Made up, and put together here so that no scanner of secrets takes them for real ones. */
export const PLANTED_ANTHROPIC = ['sk', 'ant', 'api03', 'PLANTED_NEVER_A_REAL_KEY_01234567'].join('-');
export const PLANTED_GOOGLE = ['AI', 'za', 'Planted_never_a_real_key_01234567890'].join('');
export const PLANTED_TOKEN = 'plantedNeverARealToken0123456789';
