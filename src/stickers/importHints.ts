// What the studio's import tab and the developers' bot settings both show.

export const EXAMPLE_PACK_LINK = 't.me/addstickers/...';
export const EXAMPLE_BOT_TOKEN = '123456789:ABCdef...';
