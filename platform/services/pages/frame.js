// Keeps values for the editor's pages and tells them when another page has changed one.
const PREFIX = 'corvane-shared.';
const EDITOR_ORIGIN = 'http://localhost:57901';
let caller;

const tell = (key, value) => caller?.source.postMessage({ storage: { key, value } }, caller.origin);

function keep({ key, value }) {
  if (value === null) localStorage.removeItem(PREFIX + key);
  else localStorage.setItem(PREFIX + key, JSON.stringify(value));
  tell(key, value);
}

addEventListener('message', ({ data, source, origin }) => {
  if (source !== parent || ![location.origin, EDITOR_ORIGIN].includes(origin)) return;
  caller = { source, origin };
  if (data?.storage) {
    keep(data.storage);
    return;
  }
  for (const [name, value] of Object.entries(localStorage)) {
    if (name.startsWith(PREFIX)) tell(name.slice(PREFIX.length), JSON.parse(value));
  }
});

addEventListener('storage', ({ key, newValue }) => {
  if (key?.startsWith(PREFIX)) tell(key.slice(PREFIX.length), newValue === null ? null : JSON.parse(newValue));
});
