/*
 * The search text belongs to the caller: the field shows what it is given and hands back each
 * edit, and the message for an empty result quotes it trimmed.
 */
import { Search } from 'lucide-react';

interface Props {
  search: string;
  onSearch: (search: string) => void;
}

export const FindCouple = ({ search, onSearch }: Props) => (
  <label className="crm-search">
    <Search aria-hidden="true" />
    <input
      type="search"
      className="ui-input"
      aria-label="Find a couple"
      placeholder="Find a couple"
      value={search}
      onChange={(event) => onSearch(event.target.value)}
    />
  </label>
);

export const nobodyFound = (search: string): string =>
  `No couple here has “${search.trim()}” in its row.`;
