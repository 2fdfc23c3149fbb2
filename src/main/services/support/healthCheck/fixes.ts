import type { HealthFix } from '../../../../shared/types/app/support';

export const REPORT_A_PROBLEM = 'Use Settings → Support → Report a problem, so we can see what happened.';

/** Windows has no installer yet, and may lack what the graph engine and the keychain's part need. */
const INSTALL_AGAIN =
  process.platform === 'win32'
    ? 'Install Microsoft’s Visual C++ Redistributable from https://aka.ms/vs/17/release/vc_redist.x64.exe, then start Taleweft again. If that doesn’t help:'
    : 'Reinstall Taleweft from the installer you were sent.';

export const REINSTALL = `${INSTALL_AGAIN} ${REPORT_A_PROBLEM}`;

export const LINUX_KEYRING_FIX: HealthFix = {
  say: "Taleweft saves your key encrypted, using your desktop's keyring: GNOME Keyring or KWallet. Most desktops, Linux Mint's included, already run one. Install GNOME Keyring (the first command, on Linux Mint, Ubuntu or Debian), then log out and back in. Until then you can still use a key without saving it: start Taleweft from a terminal with the key given to it (put your own key where it says your-key). It lasts until you close the app. For Gemini use GEMINI_API_KEY instead. A model on your own computer (Ollama) needs no key at all.",
  commands: ['sudo apt install gnome-keyring', 'ANTHROPIC_API_KEY=your-key taleweft'],
};
