/*
 * Brings the messenger up from a bare checkout: it prepares npm and the packages, builds the
 * client, and then runs the server in this same process. The order matters, as each step relies on
 * what the ones before it have put in place.
 */
import { buildClient, endWithNpm, installPackages } from './setup.mjs';

const HELP = `QEL: the messenger and its server

  npm start -- [options]

  option              variable         meaning
  --port NUMBER       QEL_PORT         port to listen on (3000)
  --data FOLDER       QEL_DATA         where accounts, messages and files are kept (data)
  --updates FOLDER    QEL_UPDATES      installers and packages that clients update from (updates, in the data folder)
  --dev-code CODE     QEL_DEV_CODE     grants the developer role; without a code nobody gets it
  --tls-cert FILE     QEL_TLS_CERT     certificate for https, which other devices need (npm run certificate makes one)
  --tls-key FILE      QEL_TLS_KEY      the certificate's private key
  --media-hosts LIST  QEL_MEDIA_HOSTS  hosts of the home network that users may play from: names without ports, with commas
  --yt-dlp PROGRAM    QEL_YT_DLP       finds YouTube's streams where its own player fails (yt-dlp)
  --quiet                              print errors only
  --help                               print this

  Update files have the names that public/version.json gives them, and their signatures lie beside them as NAME.sig.
  QEL_BOT_TOKEN may hold the token of a Telegram bot for importing sticker packs.
  QEL_AI_KEY and QEL_AI_WHISPER_KEY may hold the keys of the bots' AI provider and of its speech recognition.

  Calls between networks may need a relay (a TURN server). These three are built into the page, for anybody to read:
  QEL_RELAY_HOST        its name or address, with or without a port (3478)
  QEL_RELAY_USER        the user's name there (qel)
  QEL_RELAY_CREDENTIAL  that user's password; without it no relay is used
`;

const args = process.argv.slice(2);
// Answered before the install and the build, so asking for help changes nothing on disk.
if (args.includes('--help')) {
  console.log(HELP);
  process.exit();
}
endWithNpm();
installPackages();
buildClient();

// In this very process, so that whatever is done to the one is done to the other. Its packages may be new.
await import('tsx');
// Loading tsx first is what lets Node import a TypeScript file. Both imports are dynamic because
// static ones would be resolved before installPackages() had run, and would fail where the
// packages are still missing.
await import('../server/main.ts');
