/** An entry of the address book on the own server. */
export interface Address {
  id: number;
  userName: string;
  phone: string;
  /** Name of the place picked on the map, and its address text. */
  address: string;
  detailed: string;
  longitude: string;
  latitude: string;
  /** "2" for the default entry, "1" for every other. */
  acquiescent: '1' | '2';
}
