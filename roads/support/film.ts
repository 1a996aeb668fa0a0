export { type Film, type FilmFrame, playFilm } from '../../stand-ins/film';
