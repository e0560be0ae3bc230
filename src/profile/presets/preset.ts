/** A row of a preset table. Ids are stored in user records and never change; the order of rows is that of the buttons. */
export interface Preset {
  id: string;
  name: string;
}

export interface HintedPreset extends Preset {
  hint: string;
}
