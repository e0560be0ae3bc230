/*
 * Holds the emojis that the grid offers: a short popular list and seven categories, each with an
 * icon and a name for its tab. The characters are written as drawn rows and cut into single
 * entries when the module loads.
 */
import { Bell, Car, CupSoda, Heart, Leaf, type LucideIcon, Smile, Trophy } from 'lucide-react';

export interface EmojiCategory {
  id: string;
  icon: LucideIcon;
  name: string;
  emojis: readonly string[];
}

/** Each emoji is a single character, without signs that colour or join: the rows can be cut anywhere. */
function rows(drawn: string): readonly string[] {
  // Spreading a text goes by code points, so an emoji of two UTF-16 units stays whole, while
  // `split('')` would break it in half. The whitespace goes first, which lets the tables below be
  // indented and wrapped freely.
  return [...drawn.replace(/\s/g, '')];
}

/**
 * The red heart can't go through `rows`, which would turn it into a bare heart and a separate
 * invisible sign. It is also a different text from the ❤ in 'symbols', so the recent list can hold
 * both.
 */
export const POPULAR_EMOJIS: readonly string[] = [
  ...rows('😀😂🥰😎🤩🥳😭🤔🔥'),
  '❤️', // the only one with a sign that makes it red
  ...rows('👍👎👏🙏💪🤝🎉✨🚀💯👀🎧⚡💀'),
];

/**
 * The order here is the order of the tabs. An id must differ from 'recent' and 'popular', which
 * `EmojiGrid` uses for its own tabs, and an emoji may stand only once in a category, since it
 * serves as the React key of its button.
 */
export const RUEMOJI_CATEGORIES: readonly EmojiCategory[] = [
  {
    id: 'people',
    icon: Smile,
    name: 'Люди и эмоции',
    emojis: rows(`
      😀😬😁😂😃😄😅😆😇😉😊🙂🙃😋😌😍😘😚😜😝😛🤑🤓😎🤗😏😶😐😑😒
      🙄🤔😳😞😟😠😡😔😕🙁😣😖😫😩😤😮😱😨😰😯😦😢😥😪😓😭😵😲🤐😷
      🤒🤕😴🤣🥰🤩🥳🥺🤪🤭🤫🤯🥱🤢🥶🥵💤💩😈👹💀👻👽🤖🤡😺😸😹😻😼
      😽🙀😿😾🙌👏👋👍👎👊✊🤞🤟👌✋💪🙏🤝👆👇👈👉🤘🖖🤙🤲💅👄👅👂
      👃👀🧠👶👦👧👨👩👱👴👵👮👷💂🎅👼👸🤴🚶🏃💃🕺👯👫🙇💁🙅🙆🙋🤦
      🤷💇💏💑👪👕👖👔👗👙💄💋👠👞👟👒🎩🎓👑🎒👜💼👓💍🌂
    `),
  },
  {
    id: 'nature',
    icon: Leaf,
    name: 'Природа и животные',
    emojis: rows(`
      🐶🐱🐭🐹🐰🦊🐻🐼🐨🐯🦁🐮🐷🐽🐸🐙🐵🙈🙉🙊🐒🐔🐧🐦🐤🐣🐥🦆🦅🦉
      🦇🐺🐗🐴🦄🐝🐛🦋🐌🐞🐜🦂🦀🐍🐢🦎🐠🐟🐡🦐🦑🐬🐳🐋🦈🐊🐆🐅🐂🐄
      🐪🐫🐘🦏🦍🐐🐏🐑🐎🐖🐀🐁🐓🦃🐕🐩🐈🐇🦌🦔🐾🐉🐲🌵🎄🌲🌳🌴🌱🌿
      🍀🎍🎋🍃🍂🍁🌾🌺🌻🌹🌷🌼🌸💐🥀🍄🌰🎃🐚🌎🌍🌏🌕🌖🌗🌘🌑🌒🌓🌔
      🌚🌝🌛🌜🌞🌙⭐🌟💫✨⛅⚡🔥💥❄⛄💨🌈☔💧💦🌊
    `),
  },
  {
    id: 'food',
    icon: CupSoda,
    name: 'Еда и напитки',
    emojis: rows(`
      🍏🍎🍐🍊🍋🍌🍉🍇🍓🍈🍒🍑🍍🥝🥑🍅🍆🥕🌽🥔🍯🍞🥐🧀🍗🍖🍤🍳🥞🍔
      🍟🌭🍕🍝🌮🌯🥗🍜🍲🍣🍱🍛🍙🍚🍡🍧🍦🍰🎂🍬🍭🍫🍿🍩🍪🍺🍻🍷🍸🍹
      🍾🍶🍵☕🍼🍴🍽
    `),
  },
  {
    id: 'sport',
    icon: Trophy,
    name: 'Спорт и игры',
    emojis: rows(`
      ⚽🏀🏈⚾🎾🏐🏉🎱⛳🏌🏓🏸🏒🏑🏏🎿🏂🏹🎣🥊🥋🚣🏊🏄🛀⛹🏋🚴🚵🏇
      🏆🎽🏅🥇🎖🎗🏵🎫🎭🎨🎪🎤🎧🎼🎹🎷🎺🎸🎻🥁🎬🎮👾🎯🎲🎰🎳
    `),
  },
  {
    id: 'travel',
    icon: Car,
    name: 'Путешествия',
    emojis: rows(`
      🚗🚕🚙🚌🚎🏎🚓🚑🚒🚐🚚🚛🚜🛴🛵🏍🚲🚨🚔🚍🚘🚖🚡🚠🚟🚃🚋🚝🚄🚅
      🚈🚞🚂🚆🚇🚊🚉🚁🛩✈🛫🛬⛵🛥🚤⛴🛳🚀🛰💺⚓🚧⛽🚏🚦🚥🏁🚢🎡🎢
      🎠🏗🌁🗼🏭⛲🎑⛰🏔🗻🌋🗾🏕⛺🏞🛣🛤🌅🌄🏜🏖🏝🌇🌆🏙🌃🌉🌌🌠🎇
      🎆🏘🏰🏯🏟🗽🏠🏡🏢🏬🏣🏤🏥🏦🏨🏪🏫🏩💒🏛⛪🕌🕍🕋⛩
    `),
  },
  {
    id: 'objects',
    icon: Bell,
    name: 'Предметы',
    emojis: rows(`
      ⌚📱📲💻⌨🖥🖨🖱🖲🕹🗜💽💾💿📀📼📷📸📹🎥📽🎞📞☎📟📠📺📻🎙🎚
      🎛⏱⏲⏰🕰⏳⌛📡🔋🔌💡🔦🕯🗑🛢💸💵💴💶💷💰💳💎⚖🔧🔨⚒🛠⛏🔩
      ⚙⛓🔫💣🔪🗡⚔🛡🚬☠⚰⚱🏺🔮📿💈⚗🔭🔬🕳💊💉🌡🏷🔖🚽🚿🛁🔑🗝
      🛋🛌🛏🚪🛎🖼🗺⛱🗿🛍🎈🎏🎀🎁🎊🎉🎎🎐🎌🏮✉📩📨📧💌📮📪📫📬📭
      📦📯📥📤📜📃📑📊📈📉📄📅📆🗓📇🗃🗳🗄📋🗒📁📂🗂🗞📰📓📕📗📘📙
      📔📒📚📖🔗📎🖇✂📐📏📌📍🚩🏳🏴🔐🔒🔓🔏🖊🖋✒📝✏🖍🖌🔍🔎
    `),
  },
  {
    id: 'symbols',
    icon: Heart,
    name: 'Символы',
    emojis: rows(`
      ❤💛💚💙💜💔❣💕💞💓💗💖💘💝💟☮✝☪🕉☸✡🔯🕎☯☦🛐⛎♈♉♊
      ♋♌♍♎♏♐♑♒♓🆔⚛🈳🈹☢☣📴📳🈶🈚🈸🈺🈷✴🆚🉑💮🉐㊙㊗🈴
      🈵🈲🅰🅱🆎🆑🅾🆘⛔📛🚫❌⭕💢♨🚷🚯🚳🚱🔞📵❗❕❓❔‼⁉💯🔅🔆
      🔱⚜〽⚠🚸🔰♻🈯💹❇✳❎✅💠🌀➿🌐Ⓜ🏧🈂🛂🛃🛄🛅♿🚭🚾🅿🚰🚹
      🚺🚼🚻🚮🎦📶🈁🆖🆗🆙🆒🆕🆓🔟🔢▶⏸⏯⏹⏺⏭⏮⏩⏪🔀🔁🔂◀🔼🔽
      ⏫⏬➡⬅⬆⬇↗↘↙↖↕↔🔄↪↩⤴⤵ℹ🔤🔡🔠🔣🎵🎶〰➰✔🔃➕➖
      ➗✖💲💱©®™🔚🔙🔛🔝🔜☑🔘⚪⚫🔴🔵🔸🔹🔶🔷🔺▪▫⬛⬜🔻◼◻
      ◾◽🔲🔳🔈🔉🔊🔇📣📢🔔🔕🃏🀄♠♣♥♦🎴💭🗯💬🕐🕑🕒🕓🕔🕕🕖🕗
      🕘🕙🕚🕛🕜🕝🕞🕟🕠🕡🕢🕣🕤🕥🕦🕧
    `),
  },
];
