/** What the user wrote and attached for the service's editors. */
export interface FilmWishes {
  text: string;
  images: { name: string; data: string }[];
}
