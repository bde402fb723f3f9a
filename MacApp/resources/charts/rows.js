// Reads the JSON text with the sales. JSON.parse would create an array for each of up to a million rows, which takes
// longer and keeps the garbage collector busy. So this code puts the rows into typed arrays.
'use strict';

/** The columns of a row. The C++ enum SaleStats::Field has the same numbers. */
const Field = {
    RoyaltyYear: 0,
    RoyaltyMonth: 1,
    SalesYear: 2,
    SalesMonth: 3,
    Asset: 5,
    Royalty: 8,
    Rate: 9,
    Collection: 10,
    Location: 11,
    Type: 12,
    IsDownload: 15,
    UploadYear: 16,
    UploadMonth: 17,
    HasRelease: 19,
};

const FIELD_COUNT = 20;

const [OPEN_BRACKET, CLOSE_BRACKET, MINUS, ZERO] = [...'[]-0'].map(letter => letter.charCodeAt(0));

/**
 * All rows of sales, one after the other in `cells`. Royalties have an array of their own, because an amount may need
 * more than 32 bits.
 */
class SaleRows {
    count = 0;

    /** Reads the list of rows that begins at position `start`. `end` becomes the position after the list. */
    constructor(json, start) {
        // Each number takes at least two characters, so there can't be more rows than this. Unused memory of these
        // arrays costs nothing.
        const maxRows = Math.ceil((json.length - start) / (2 * FIELD_COUNT));
        this.cells = new Int32Array(maxRows * FIELD_COUNT);
        this.royalties = new Float64Array(maxRows);
        let position = start;
        while (json.charCodeAt(position) !== CLOSE_BRACKET && json.charCodeAt(++position) === OPEN_BRACKET)
            position = this.readRow(json, position + 1);
        this.end = position + 1;
    }

    /** Reads a row, and returns the position after its closing bracket. */
    readRow(json, position) {
        const {cells, royalties, count} = this;
        let code = 0;
        for (let field = 0; field < FIELD_COUNT; ++field) {
            code = json.charCodeAt(position++);
            const isNegative = code === MINUS;
            let value = isNegative ? 0 : code - ZERO;
            while ((code = json.charCodeAt(position++)) >= ZERO && code <= ZERO + 9)
                value = value * 10 + (code - ZERO);
            if (field === Field.Royalty)
                royalties[count] = isNegative ? -value : value;
            else
                cells[count * FIELD_COUNT + field] = isNegative ? -value : value;
        }
        if (code !== CLOSE_BRACKET)
            throw new SyntaxError(`Row ${count} has no ${FIELD_COUNT} whole numbers`);
        ++this.count;
        return position;
    }

    getCell(row, field) {
        return this.cells[row * FIELD_COUNT + field];
    }
}

/** Returns the sales as SaleRows, and everything else as an object. */
function readStats(json) {
    // No text in the data can contain this name, because its quotes would be escaped there.
    const name = ',"sales":';
    const start = json.indexOf(name + '[');
    if (start < 0)
        throw new SyntaxError('The data has no sales');
    const rows = new SaleRows(json, start + name.length);
    return {data: JSON.parse(json.slice(0, start) + json.slice(rows.end)), rows};
}
