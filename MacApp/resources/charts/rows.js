// Reads the program's JSON text. As arrays, a million rows would take longer to make, and keep the collector busy.
'use strict';

/** The columns of a row, as SaleStats::Field numbers them. */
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

/** The rows of sales, one behind the other in `cells`. Only `royalties` has room for any amount. */
class SaleRows {
    count = 0;

    /** From the list of lists of whole numbers that begins at `start`. `end` is the place behind it. */
    constructor(json, start) {
        // A number takes two characters at least, and room that stays empty costs nothing.
        const maxRows = Math.ceil((json.length - start) / (2 * FIELD_COUNT));
        this.cells = new Int32Array(maxRows * FIELD_COUNT);
        this.royalties = new Float64Array(maxRows);
        let position = start;
        while (json.charCodeAt(position) !== CLOSE_BRACKET && json.charCodeAt(++position) === OPEN_BRACKET)
            position = this.readRow(json, position + 1);
        this.end = position + 1;
    }

    /** Returns the place behind the row's bracket. */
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

/** The members other than `sales`, and the rows. */
function readStats(json) {
    // No text can hold this: its quotes would be escaped.
    const name = ',"sales":';
    const start = json.indexOf(name + '[');
    if (start < 0)
        throw new SyntaxError('The data has no sales');
    const rows = new SaleRows(json, start + name.length);
    return {data: JSON.parse(json.slice(0, start) + json.slice(rows.end)), rows};
}
