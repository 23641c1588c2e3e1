// Opens a selector on an arrow key, where its choice acts at once. A closed one takes each press of an arrow for a
// choice: a reader who wants the third, or only listens to what there is to choose, would set off all on the way.
//   html`<select @keydown=${openSelect} @change=${…}>…</select>`

export function openSelect(event: KeyboardEvent): void {
  const select = event.currentTarget as HTMLSelectElement;
  // In a tool bar, these arrows lead on to its other buttons.
  const leadsOn = /Left|Right/.test(event.key) && select.closest('[data-stop]');
  // Not all browsers can open a selector.
  if (!event.key.startsWith('Arrow') || event.altKey || leadsOn || !('showPicker' in select)) return;
  event.preventDefault();
  select.showPicker();
}
